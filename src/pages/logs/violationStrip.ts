import type { DefaultViolationMessage } from '../../records/DefaultViolationMessage.ts';
import { formatInZone } from '../../time/formats.ts';
import type { ZoneId } from '../../time/zones.ts';
import type { Owner } from '../../ui/owner.ts';
import { alert } from '../../ui/shell/popups.ts';

/** As narrow as a badge can get. */
const badgeWidth = 35;

/** How many badges a strip shows. Where some have no place, "n more..." takes that of two. */
export function badgesShown(count: number, stripWidth: number): number {
  const room = Math.floor(stripWidth / badgeWidth);
  return room >= count ? count : room - 2;
}

/** What a strip of that width holds: the code of each violation, which tells more at a tap, on the clock of the log. */
export function violationBadges(
  violations: readonly DefaultViolationMessage[],
  stripWidth: number,
  owner: Owner,
  zone: ZoneId,
): HTMLElement[] {
  const shown = badgesShown(violations.length, stripWidth);
  if (shown < 0) return [];
  const badges: HTMLElement[] = violations.slice(0, shown).map((violation) => {
    const badge = document.createElement('button');
    badge.type = 'button';
    badge.className = 'error-circle';
    badge.textContent = violation.short_message;
    badge.ariaLabel = titleOf(violation);
    badge.addEventListener('click', () => alert(owner, titleOf(violation), textOf(violation, zone)));
    return badge;
  });
  if (shown < violations.length) {
    const more = document.createElement('span');
    more.className = 'assertive';
    more.textContent = `${violations.length - shown} more...`;
    badges.push(more);
  }
  return badges;
}

function titleOf({ short_message, violation_type }: DefaultViolationMessage): string {
  if (violation_type === 'Record' || violation_type === 'Speed') return `${violation_type} Violation`;
  return `${short_message} Hr Violation`;
}

function textOf(violation: DefaultViolationMessage, zone: ZoneId): string {
  const [start, end] = [violation.violation_start_time, violation.violation_end_time].map((instant) =>
    formatInZone('MMM Do, h:mm a', instant ?? 0, zone),
  );
  return `Starting ${start} until ${end}\n${violation.message}`;
}

import { DefaultViolationMessage, type ViolationType } from '../records/DefaultViolationMessage.ts';

/** What a message says, whenever it happens. */
export interface Finding {
  code: string;
  type: ViolationType;
  text: string;
}

/** A message over its span of time, with the zones in which its ends are shown. */
export function message(
  { code, type, text }: Finding,
  start: number,
  end: number,
  startZone: string | null = null,
  endZone: string | null = startZone,
): DefaultViolationMessage {
  return new DefaultViolationMessage({
    violation_start_time: start,
    violation_end_time: end,
    message: text,
    short_message: code,
    violation_type: type,
    violationStartTimezone: startZone,
    violationEndTimezone: endZone,
  });
}

/** Something worth knowing that breaks no rule, at one instant. */
export const notice = (code: string, text: string, at: number, zone: string | null = null) =>
  message({ code, type: 'Info', text }, at, at, zone);

/** Code and zones make no difference. */
export const sameMessage = (a: DefaultViolationMessage, b: DefaultViolationMessage): boolean =>
  a.violation_start_time === b.violation_start_time &&
  a.violation_end_time === b.violation_end_time &&
  a.message === b.message &&
  a.violation_type === b.violation_type;

/** The messages, notices left out, that begin, end or last through the range, both ends included. */
export const messagesInRange = (
  messages: readonly DefaultViolationMessage[],
  from: number,
  to: number,
): DefaultViolationMessage[] =>
  messages.filter(
    ({ violation_type, violation_start_time: start, violation_end_time: end }) =>
      violation_type !== 'Info' && start !== null && start <= to && end !== null && end >= from,
  );

export const messagesEndingAfter = (
  messages: readonly DefaultViolationMessage[],
  instant: number,
): DefaultViolationMessage[] =>
  messages.filter((one) => one.violation_type !== 'Info' && (one.violation_end_time ?? 0) > instant);

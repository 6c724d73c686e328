import './graph.css';
import { type DutyStatus, shortStatus } from '../records/DutyStatus.ts';

/** The code of a duty status in its colours. Anything else with a `data-status` can take them from `--status-…`. */
export function statusBadge(status: DutyStatus, caption = shortStatus(status)): HTMLElement {
  const badge = document.createElement('span');
  badge.className = 'status-badge';
  badge.dataset.status = status;
  badge.textContent = caption;
  return badge;
}

import type { Owner } from '../../ui/owner.ts';
import { alert } from '../../ui/shell/popups.ts';

/** A minute has one duty status. */
export const alertOfDuplicate = (owner: Owner) =>
  alert(
    owner,
    'Duplicate Event!',
    'Another duty status event with the same date/time already exists, please remove it first.',
  );

import type { AppServices } from '../AppServices.ts';
import type { Owner } from '../owner.ts';

/**
 * Keeps a page about the selected day in step with the clock, minute by minute and after the phone was locked: today goes
 * on, and whoever had it on the screen last night finds the new day. While the driver is at something there, it waits.
 */
export function followToday(
  { clock, dates, events, tasks }: Pick<AppServices, 'clock' | 'dates' | 'events' | 'tasks'>,
  owner: Owner,
  isAtWork: (hasComeBack: boolean) => boolean,
  goOn = () => {},
): void {
  const showsToday = () => dates.selectedDayStart() === dates.dayStartDaysAgo(0);
  let isOfToday = showsToday();
  const follow = (hasComeBack: boolean) => {
    if (document.hidden || isAtWork(hasComeBack)) return;
    if (isOfToday && !showsToday()) dates.selectDay(clock.now());
    // Tomorrow may have become today.
    isOfToday = showsToday();
    if (isOfToday) goOn();
  };
  owner.own(
    events.on('DateChanged', () => {
      isOfToday = showsToday();
    }),
  );
  owner.listen(document, 'visibilitychange', () => follow(true));
  const task = { name: 'FollowTodayRepeatingTask', needsExecuted: () => true, execute: () => follow(false) };
  tasks.addTask(task);
  owner.own(() => tasks.removeTask(task));
}

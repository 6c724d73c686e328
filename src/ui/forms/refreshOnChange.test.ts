import { expect, test, vi } from 'vitest';
import { DriverTrip, FuelLogEvent, LogEvent } from '../../records/index.ts';
import { AppEvents } from '../../services/events.ts';
import { Owner } from '../owner.ts';
import { refreshOnChange } from './refreshOnChange.ts';

test('a burst of changes gives one refresh, and a page that has gone gets none', () => {
  vi.useFakeTimers();
  const events = new AppEvents();
  const owner = new Owner();
  const refresh = vi.fn();
  refreshOnChange(events, owner, { types: [LogEvent], delay: 100 }, refresh);
  const refreshesAfter = (act: () => void) => {
    refresh.mockClear();
    act();
    vi.advanceTimersByTime(100);
    return refresh.mock.calls.length;
  };

  expect(refreshesAfter(() => events.fire('CacheEntityAdded', { entity: new DriverTrip() }))).toBe(0);
  const burst = () => {
    events.fire('CacheEntityAdded', { entity: new FuelLogEvent() });
    vi.advanceTimersByTime(99);
    events.fire('CacheEntityDeleted', { entity: null });
    events.fire('CacheLoaded', { entityType: LogEvent.type });
  };
  expect(refreshesAfter(burst)).toBe(1);
  const leave = () => {
    events.fire('CacheEntityUpdated', { entity: new LogEvent() });
    owner.end();
    events.fire('CacheEntityUpdated', { entity: new LogEvent() });
  };
  expect(refreshesAfter(leave)).toBe(0);
  vi.useRealTimers();
});

import { expect, test } from 'vitest';
import { DutyStatusLogEvent } from '../../records/index.ts';
import { at, event, TestPhone } from '../../services/testing/phone.ts';
import type { AppServices } from '../AppServices.ts';
import { timeOfNewRecord } from './proposedTimes.ts';

test('a record is made now, or after the change that it is about', () => {
  const { clock, dates } = new TestPhone();
  const timeAfter = (selected: DutyStatusLogEvent | null) => {
    const selectedDutyStatusEvent = { getSelected: () => selected };
    return timeOfNewRecord({ clock, dates, selectedDutyStatusEvent } as unknown as AppServices).time;
  };
  clock.advance(40_000);
  expect(timeAfter(null)).toBe(at('20 12:00'));
  expect(timeAfter(event(DutyStatusLogEvent, { time: at('20 08:00') }))).toBe(at('20 08:01'));
});

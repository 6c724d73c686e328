import { expect, type JSHandle, type Page, test } from '@playwright/test';
import type { LogEvent, RecordClass } from '../../src/records/index.ts';
import type { PageName } from '../../src/services/PageName.ts';
import { field, openMaria, rows, sign, tapDone, tapHeader, title } from './driver.ts';
import type { DriverPhone } from './driverFixture.ts';

let phone: JSHandle<DriverPhone>;

/** Maria has truck 101 and since this morning trailer T204. */
test.beforeEach(async ({ page }) => {
  phone = await openMaria(page);
  await phone.evaluate(({ take }) => take('T204', '13 06:10'));
});

const goTo = (name: PageName) => phone.evaluate(({ app }, name) => app.history.goTo(name), name);
const mark = (page: Page, issue: string) => page.getByRole('checkbox', { name: issue, exact: true }).tap();
/** How far a part of the inspection is. */
const step = (page: Page, name: string) =>
  rows(page).filter({ hasText: name }).locator('[data-field="note"]');
async function signAs(page: Page, whose: string): Promise<void> {
  await page.getByText(whose).tap();
  await sign(page);
}
const inspections = () => phone.evaluate((phone) => phone.inspections());

test('defects and signatures come back to the inspection as the driver left it', async ({ page }) => {
  await goTo('VehicleInspectionFormPage');
  await expect(field(page, 'time')).toContainText('Tue, Oct 13, 2026 06:01 AM');
  await expect(page.getByText('Mechanic Signature')).toBeHidden();
  await field(page, 'comments').locator('input').fill('Before the trip');

  await page.getByText('0 reported').tap();
  await page.getByText('SEMITRUCK - 101').tap();
  await mark(page, 'Brakes');
  await mark(page, 'Wheels');
  await tapDone(page);
  await page.getByText('2 reported').tap();
  await page.getByText('TRAILER - T204').tap();
  await mark(page, 'Brakes');
  await phone.evaluate(({ refuse }) => refuse(['VehicleIssue']));
  await tapDone(page);
  await expect(page.getByText('Failed to save vehicle issue.')).toBeVisible();
  await phone.evaluate(({ refuse }) => refuse([]));
  await tapDone(page);
  await page.getByText('3 reported').tap();
  await page.getByText('SEMITRUCK - 101').tap();
  await expect(page.getByRole('checkbox', { checked: true })).toHaveCount(2);
  await mark(page, 'Wheels');
  await tapDone(page);
  await expect(page.getByText('2 reported')).toBeVisible();

  await signAs(page, 'Driver Signature');
  await expect(step(page, 'Driver Signature')).toHaveText('Signed');
  await signAs(page, 'Repair Approval Signature');
  await expect(step(page, 'Repair Approval Signature')).toHaveText('Signed');
  await expect(step(page, 'Mechanic Signature')).toHaveText('Not signed');
  expect(await inspections()).toEqual([]);
  await tapDone(page);
  await expect(title(page)).toHaveText('4:15 PM CDT');
  expect(await inspections()).toEqual([
    '13 06:01 Before the trip: 101@nff, T204@nff; 101@nff tractorBrakes, T204@nff trailerBrakes',
  ]);
});

test('who inspects the truck before coming on duty does it now', async ({ page }) => {
  // The work since nine has its own inspection.
  await phone.evaluate(({ app: { cache, selectedDutyStatusEvent } }) =>
    selectedDutyStatusEvent.setSelected(cache.latestDutyStatus()),
  );
  await goTo('VehicleInspectionFormPage');
  await expect(field(page, 'time')).toContainText('Tue, Oct 13, 2026 09:01 AM');
  await tapHeader(page, 'Cancel');
  await phone.evaluate(({ app }) => {
    app.selectedDutyStatusEvent.clear();
    app.selectedLogEvents.clear();
  });
  await phone.evaluate(({ app: { cache, dates } }) => {
    const today = [dates.dayStartDaysAgo(0), dates.dayEndDaysAhead(0)] as const;
    for (const change of cache.dutyStatusEventsBetween(...today)) cache.remove(change);
  });
  await goTo('VehicleInspectionFormPage');
  await expect(field(page, 'time')).toContainText('Tue, Oct 13, 2026 04:15 PM');
});

test('a further inspection is made now, also after everything was given back', async ({ page }) => {
  await goTo('VehicleInspectionFormPage');
  await tapDone(page);
  await expect(title(page)).toHaveText('4:15 PM CDT');
  await phone.evaluate(({ app: { cache, clock, selectedLogEvents } }) => {
    const dropoffTime = clock.now();
    for (const link of cache.activeDriverVehicles()) {
      cache.dropOff(Object.assign(link.copy(), { dropoffTime }));
    }
    const [inspection] = cache.todaysVehicleInspections();
    if (inspection) selectedLogEvents.put(inspection.constructor as RecordClass<LogEvent>, null);
  });
  await goTo('VehicleInspectionFormPage');
  await expect(field(page, 'time')).toContainText('Tue, Oct 13, 2026 04:15 PM');
  await tapDone(page);
  await expect(title(page)).toHaveText('4:15 PM CDT');
  const vehicles = '101@nff, T204@nff';
  expect(await inspections()).toEqual([`13 16:15 : ${vehicles}; `, `13 06:01 : ${vehicles}; `]);
});

test('only an inspection of today takes in what the driver has now', async ({ page }) => {
  const yesterday = '12 06:01 : 101@nff; ';
  await phone.evaluate(({ app }) => app.dates.showDay(Date.parse('2026-10-12T12:00-05:00')));
  await goTo('VehicleInspectionFormPage');
  await tapDone(page);
  await expect(title(page)).toHaveText('4:15 PM CDT');
  expect(await inspections()).toEqual([yesterday]);

  // A mechanic signs it today.
  await phone.evaluate(({ app }) => {
    const stored = app.cache.allLogEvents().find((event) => 'mechanicSignature' in event);
    if (stored) app.selectedLogEvents.put(stored.constructor as RecordClass<LogEvent>, stored);
  });
  await goTo('VehicleInspectionFormPage');
  await page.getByText('0 reported').tap();
  await expect(page.getByText('TRAILER - T204')).toBeHidden();
  await page.getByText('SEMITRUCK - 101').tap();
  await mark(page, 'Horn');
  await tapDone(page);
  await signAs(page, 'Mechanic Signature');
  await tapDone(page);
  await expect(title(page)).toHaveText('4:15 PM CDT');
  expect(await inspections()).toEqual([`${yesterday}101@nff horn`]);
});

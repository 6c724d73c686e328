import { expect, type Page } from '@playwright/test';
import { changeStatus, type Day, openTodaysLog, pick, tapButton, tapText, test } from './day.ts';
import { answer, enter, field, sign, swipe, tapDone, tapHeader } from './driver.ts';
import { open } from './operator.ts';
import { signIn } from './signUp.ts';

/** Ann's phone, at 5:55, with the truck that she has chosen. */
async function begin(day: Day): Promise<Page> {
  const phone = await day.openPhone({ timezoneId: 'America/Chicago' });
  await signIn(phone, day.ann);
  await answer(phone, 'No assigned vehicle!', 'OK');
  await tapText(phone, 'Semi Truck');
  await tapText(phone, '101');
  await tapDone(phone);
  await expect(phone.getByText('Hours Remaining')).toBeVisible();
  return phone;
}

async function pickUpTrailer(phone: Page): Promise<void> {
  await open(phone, 'Dashboard');
  await tapButton(phone, "What's Next?");
  await pick(phone, 'Other');
  await pick(phone, 'Trailer Pickup');
  await tapText(phone, 'T204');
  await tapDone(phone);
  await expect(phone.getByText('Hours Remaining')).toBeVisible();
}

/** What is written on the sheet of today's log. */
async function readSheet(phone: Page): Promise<string[]> {
  const written = await phone.evaluateHandle(() => {
    const texts: string[] = [];
    const { fillText } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.fillText = function (text, ...place) {
      texts.push(text);
      fillText.call(this, text, ...place);
    };
    return texts;
  });
  await tapButton(phone, 'Send');
  await tapButton(phone, 'Image');
  await answer(phone, 'The logs images have been created', 'OK');
  return written.jsonValue();
}

test('a signed day that is corrected and signed again is corrected wherever it is read', async ({ day }) => {
  test.slow();
  const phone = await begin(day);
  await changeStatus(phone, 'Driving', 412_000);
  await day.pass(2);
  await changeStatus(phone, 'On Duty', 412_120);

  // Something typed on the form of an unsigned day takes the rest of the day along.
  await openTodaysLog(phone);
  await field(phone, 'daily-log-item').tap();
  await enter(phone, { additionalComments: 'Snow' });
  await tapDone(phone);
  const first = { comments: 'Snow', tractorNumbers: '101', driverDistance: 120, endingOdometer: 412_120 };
  await expect.poll(() => day.storedLogs).toMatchObject([{ ...first, driverSignature: null }]);
  await tapButton(phone, 'Sign');
  await sign(phone);
  await expect(field(phone, 'odometer')).toHaveText('412000 to 412120');

  await swipe(phone, 'ON', 'Edit');
  await enter(phone, { odometer: '412180' });
  await tapDone(phone);
  await pickUpTrailer(phone);
  await openTodaysLog(phone);
  // They are not the miles that were signed.
  await expect(field(phone, 'odometer')).toHaveText('412000 to 412180');
  await tapButton(phone, 'Sign');
  await sign(phone);
  await expect(field(phone, 'odometer')).toHaveText('412000 to 412180');
  await expect
    .poll(() => day.storedLogs)
    .toMatchObject([
      {
        ...first,
        driverSignature: expect.stringMatching(/^data:/),
        trailerNumbers: 'T204',
        driverDistance: 180,
        vehicleDistance: 180,
        endingOdometer: 412_180,
      },
    ]);
  expect(await readSheet(phone)).toEqual(expect.arrayContaining(['101', 'T204', '180']));
  await tapHeader(phone, 'Back');

  await open(phone, 'Enforcement View');
  await tapButton(phone, 'Start Inspection');
  await expect(field(phone, 'trailerNumbers')).toHaveText('T204');
  await expect(field(phone, 'driverDistance')).toHaveText('180');
  await expect(field(phone, 'vehicleDistance')).toHaveText('180');
});

test('a signature from before the drive does not stand below its miles', async ({ day }) => {
  test.slow();
  const phone = await begin(day);
  await changeStatus(phone, 'On Duty', 412_000);
  await openTodaysLog(phone);
  await tapButton(phone, 'Sign');
  await sign(phone);
  await expect(phone.getByRole('button', { name: 'Re-Sign' })).toBeVisible();

  await open(phone, 'Dashboard');
  await changeStatus(phone, 'Driving', 412_000);
  await day.pass(5);
  await changeStatus(phone, 'Off Duty', 412_290);
  await day.pass(1);
  await changeStatus(phone, 'Driving', 412_290);
  await day.pass(5);
  await changeStatus(phone, 'Off Duty', 412_570);
  await day.pass(1);

  await open(phone, 'Enforcement View');
  await tapButton(phone, 'Start Inspection');
  await expect(field(phone, 'driverDistance')).toHaveText('570');
  await expect(field(phone, 'driverSignature')).not.toHaveAttribute('src');
});

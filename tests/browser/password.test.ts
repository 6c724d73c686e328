import { expect, test } from '@playwright/test';
import { openMaria } from './driver.ts';
import { openAsNewDriver, signIn } from './signUp.ts';

test('a driver changes the password, signs out and signs in with the new one', async ({ page }) => {
  const account = await openAsNewDriver(page);
  await page.evaluate(() => {
    location.hash = 'SettingsPage';
  });
  await page.getByText('Your Account').click();
  await expect(page.getByText('Maria Ortega')).toBeVisible();
  await page.getByRole('button', { name: 'Change Password' }).click();

  const change = page.getByRole('button', { name: 'Change Password' });
  const problem = page.locator('#rootPanel').getByRole('alert');
  const attempts = [
    ['wrong', 'abcd', 'abcd', 'Password must be at least 5 characters.'],
    ['wrong', 'abcde', 'abcdf', 'Password does not match'],
    ['wrong', 'abcde', 'abcde', 'Failed to change password.'],
  ] as const;
  for (const [old, password, repeated, message] of attempts) {
    await page.getByLabel('Old Password:').fill(old);
    await page.getByLabel('New Password:').fill(password);
    await page.getByLabel('New Password Again:').fill(repeated);
    await change.click();
    await expect(problem).toHaveText(message);
  }
  await page.getByLabel('Old Password:').fill(account.password);
  await change.click();

  await page.getByRole('button', { name: 'Sign Out' }).click();
  await page.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByText("Let's get started!")).toBeVisible();
  await signIn(page, { ...account, password: 'abcde' });
  await expect(page.getByText('Hours Remaining')).toBeVisible();
});

test('a password that the server changes after all is used, and the driver told', async ({ page }) => {
  const maria = await openMaria(page);
  await maria.evaluate(({ app }) => {
    app.messages.isOnline = () => true;
    app.remote.call = (_name, _values, onReply) => {
      document.addEventListener('late answer', () => onReply(null as never), { once: true });
      setTimeout(() => app.events.fire('BusError'));
      return () => false;
    };
    return app.history.goTo('ChangePasswordPage');
  });
  await page.getByLabel('New Password:').fill('abcde');
  await page.getByLabel('New Password Again:').fill('abcde');
  await page.getByRole('button', { name: 'Change Password' }).click();
  const failure = page.getByText('Failed to change password.');
  await expect(failure).toBeVisible();
  await page.evaluate(() => document.dispatchEvent(new Event('late answer')));
  await expect(page.getByText('Your password has been changed.')).toBeVisible();
  await expect(failure).toBeHidden();
  expect(await maria.evaluate(({ app }) => app.account.getLocalUser()?.password)).toBe('abcde');
});

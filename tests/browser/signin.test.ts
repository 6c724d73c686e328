import { randomUUID } from 'node:crypto';
import { expect, type Page, test } from '@playwright/test';
import { openModules } from './modules.ts';
import type { Answer } from './signinFixture.ts';
import { fillInSignUp, openAsNewDriver, signIn } from './signUp.ts';

test('a driver signs up, is led through the set-up, and signs in on another phone', async ({
  browser,
  page,
}) => {
  await page.goto('/');
  await page.getByRole('button', { name: 'Sign up' }).click();
  await page.getByRole('button', { name: 'Sign up' }).click();
  await expect(page.getByRole('alert').locator('li')).toHaveText([
    'Email address is required.',
    'Password is required.',
    'First name is required.',
    'Last name is required.',
    'You must agree to the terms and conditions.',
  ]);
  await page.getByRole('button', { name: 'Sign in' }).click();
  await expect(page.getByLabel('First Name')).toBeHidden();
  await expect(page.getByRole('alert')).toBeHidden();

  const account = { email: `${randomUUID()}@example.com`, password: 'long enough' };
  await fillInSignUp(page, account);
  await page.getByRole('button', { name: 'Terms' }).click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect(page.getByLabel('Email')).toHaveValue(account.email);
  await expect(page.getByRole('checkbox', { name: 'Agree to terms?' })).toBeChecked();
  await expect(page.getByLabel('Password')).toHaveValue('');
  await page.getByLabel('Password').fill(account.password);
  await expect(page.getByLabel('First Name')).toHaveValue('Maria');
  await page.getByRole('button', { name: 'Sign up' }).click();
  await expect(page).toHaveURL(/#CarrierSetupPage$/);

  const other = await browser.newContext();
  const phone = await other.newPage();
  await phone.goto('/');
  await signIn(phone, { ...account, password: 'not this one' });
  await expect(phone.getByText('Login failed! Invalid credentials.')).toBeVisible();
  await phone.getByLabel('Password').fill(account.password);
  await phone.getByLabel('Password').press('Enter');
  await expect(phone.getByText('Hours Remaining')).toBeVisible();
  await other.close();
});

test('an address signs up once, and what was typed stays', async ({ browser, page }) => {
  const account = await openAsNewDriver(page);
  const other = await browser.newContext();
  const phone = await other.newPage();
  await phone.goto('/');
  await fillInSignUp(phone, account);
  await phone.getByRole('button', { name: 'Sign up' }).click();
  await expect(phone.getByText('Email address already registered.')).toBeVisible();
  await expect(phone.getByLabel('Email')).toHaveValue(account.email);
  await expect(phone.getByRole('button', { name: 'Sign up' })).toBeEnabled();
  await other.close();
});

test('without a connection nothing is sent', async ({ context, page }) => {
  await page.goto('/');
  await expect(page.getByText('Loading...')).toBeHidden();
  await context.setOffline(true);
  await page.getByRole('button', { name: 'Forgot Password?' }).click();
  await expect(page.getByText('Enter your email address!')).toBeVisible();
  const account = { email: 'maria@example.com', password: 'secret' };
  await signIn(page, account);
  await expect(page.getByText('No connection to server.')).toBeVisible();
  await page.getByLabel('Email').fill('');
  await page.getByRole('button', { name: 'Forgot Password?' }).click();
  await expect(page.getByText('No connection to server.')).toBeHidden();
  await page.getByLabel('Email').fill(account.email);
  await page.getByRole('button', { name: 'Forgot Password?' }).click();
  await expect(page.getByText('No connection, Try again')).toBeVisible();
  await fillInSignUp(page, account);
  await page.getByRole('button', { name: 'Sign up' }).click();
  await expect(page.getByText('No connection, Try again')).toBeVisible();
});

/** Taps "Sign in" against a server that gives these answers, and tells what was asked of it and what the page says. */
const signInAgainst = (page: Page, answers: readonly Answer[]) =>
  page.evaluate(async (answers) => {
    const fixture = '/tests/browser/signinFixture.ts';
    return (await import(fixture)).signInAgainst([...answers]);
  }, answers);

const attempts: [name: string, answers: Answer[], calls: string[], text: string][] = [
  ['is accepted', ['accepted'], ['login'], 'Login successful!'],
  ['is refused', ['FailedAuthenticationException'], ['login'], 'Login failed! Invalid credentials.'],
  [
    'replaces one that the server still knows',
    ['AlreadyLoggedInException', 'accepted'],
    ['login', 'logout', 'login'],
    'Login successful!',
  ],
  [
    'is tried no third time',
    ['AlreadyLoggedInException', 'AlreadyLoggedInException'],
    ['login', 'logout', 'login'],
    'Login failed! maria@example.com has a session.',
  ],
  ['fails', ['RuntimeException'], ['login'], 'Login failed! maria@example.com has a session.'],
];
for (const [name, answers, calls, text] of attempts) {
  test(`a sign-in ${name}`, async ({ page }) => {
    await openModules(page);
    expect(await signInAgainst(page, answers)).toEqual({ calls, text, secrets: [] });
  });
}

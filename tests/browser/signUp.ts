import { randomUUID } from 'node:crypto';
import { expect, type Page } from '@playwright/test';

export interface Account {
  readonly email: string;
  readonly password: string;
}

export async function fillInSignUp(page: Page, { email, password }: Account): Promise<void> {
  await page.getByRole('button', { name: 'Sign up' }).click();
  await page.getByLabel('First Name').fill('maria');
  await page.getByLabel('Last Name').fill('Ortega');
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.getByText('Agree to terms?').click();
}

export async function signIn(page: Page, { email, password }: Account): Promise<void> {
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.getByRole('button', { name: 'Sign in' }).click();
}

/** Opens the app and signs up a driver whom nobody else uses, up to the dashboard. */
export async function openAsNewDriver(page: Page): Promise<Account> {
  const account = { email: `${randomUUID()}@example.com`, password: randomUUID() };
  await page.goto('/');
  await fillInSignUp(page, account);
  await page.getByRole('button', { name: 'Sign up' }).click();
  await expect(page).toHaveURL(/#CarrierSetupPage$/);
  // After a restart, the way back from the settings leads out of the set-up.
  await page.goto('/');
  await page.locator('#headerRoot').getByRole('button', { name: 'Back' }).click();
  // Without a carrier and a vehicle the dashboard asks for them, once.
  for (const missing of ['carrier', 'vehicle']) {
    const question = page.locator('ion-alert', { hasText: `No assigned ${missing}!` });
    await question.getByRole('button', { name: 'Cancel' }).click();
    await expect(question).toHaveCount(0);
  }
  return account;
}

import { expect } from '@playwright/test';
import { ann, test } from './operator.ts';

test('a second tab waits until the first is closed, and then goes on with its driver', async ({
  phoneOf,
}) => {
  const tab = await phoneOf(ann);
  const other = await tab.context().newPage();
  await other.goto(tab.url());
  await expect(other.getByText('KOVRELIN is open in another tab.')).toBeVisible();
  await tab.close();
  await expect(other.getByText('Hours Remaining')).toBeVisible();
  await expect(other.getByText('KOVRELIN is open in another tab.')).toBeHidden();
});

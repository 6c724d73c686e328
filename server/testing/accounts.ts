import { DriverRegistration } from '../../src/records/index.ts';

/** What a driver signs up with, where only the address matters. */
export const registrationOf = (email: string) =>
  new DriverRegistration({
    email,
    firstName: 'Ann',
    lastName: 'Lee',
    password: 'secret',
    agreedToTerms: true,
  });

/** What an app writes before the address when it signs in. */
export const signInNamePrefix = `${'X'.repeat(22)}@`;

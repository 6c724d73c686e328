/**
 * What the operator decides when the app is built, from the environment variables named here.
 * A setting that was not given is null, and what depends on it stays switched off.
 */
const env = import.meta.env as Record<string, string | undefined>;
const setting = (name: string) => env[`VITE_${name}`]?.trim() || null;
const address = (name: string) => setting(name)?.replace(/\/+$/, '') ?? null;

export const settings = {
  /** Where the server answers, without a path. Not given: where the app itself comes from. */
  serverAddress: address('SERVER_ADDRESS') ?? '',
  /** Stands before the e-mail address in every sign-in: 22 capital letters and digits, then "@". */
  signInNamePrefix: setting('SIGN_IN_NAME_PREFIX') ?? '',
  /** Where the app presents itself to people who do not have it yet. */
  appAddress: address('APP_ADDRESS'),
  /** Answers questions about privacy. */
  contactEmail: setting('CONTACT_EMAIL'),
  /** Receives the log of the position recorder. */
  technicalSupportEmail: setting('TECHNICAL_SUPPORT_EMAIL'),
  supportDesk: {
    key: setting('SUPPORT_DESK_KEY'),
    domain: setting('SUPPORT_DESK_DOMAIN'),
    /** The help pages that `HelpPage` shows. */
    helpAddress: address('SUPPORT_DESK_HELP_ADDRESS'),
    appId: { ios: setting('SUPPORT_DESK_IOS_APP_ID'), android: setting('SUPPORT_DESK_ANDROID_APP_ID') },
  },
  /** The app's pages in the two stores, as links that open the store's own app. */
  storeAddress: { ios: address('IOS_STORE_ADDRESS'), android: address('ANDROID_STORE_ADDRESS') },
  push: {
    serverAddress: address('PUSH_SERVER_ADDRESS'),
    senderId: setting('PUSH_SENDER_ID'),
    android: {
      variantId: setting('PUSH_ANDROID_VARIANT_ID'),
      secret: setting('PUSH_ANDROID_VARIANT_SECRET'),
    },
    ios: { variantId: setting('PUSH_IOS_VARIANT_ID'), secret: setting('PUSH_IOS_VARIANT_SECRET') },
  },
  /** Completes typed places and names streets. Its calls, such as "geocode/json", follow the address. */
  maps: {
    address: address('MAPS_ADDRESS'),
    key: setting('MAPS_KEY'),
    /** The web page that shows the way to a destination. */
    directionsAddress: address('DIRECTIONS_ADDRESS'),
  },
} as const;

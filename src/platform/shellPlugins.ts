/**
 * Plug-ins that no library brings: the shell puts each on the page as a global object. Everything here is what the
 * app asks of them. None of them exists in a browser.
 */
interface ShellPlugins {
  BackgroundGeolocation: BackgroundGeolocationPlugin;
  launchnavigator: NavigatorPlugin;
  push: PushPlugin;
  supportDesk: SupportDeskPlugin;
  zr48: ZR48Plugin;
}

/** The plug-in, or null where the shell does not have it. Ask at each use: plug-ins may appear after the page. */
export function shellPlugin<Name extends keyof ShellPlugins>(name: Name): ShellPlugins[Name] | null {
  return (globalThis as Partial<ShellPlugins>)[name] ?? null;
}

/** Records positions while the app is away and sends them to the server by itself. */
export interface BackgroundGeolocationPlugin {
  configure(options: object, done: () => void, failed: (error: unknown) => void): void;
  onMotionChange(heard: (moving: boolean, position: BackgroundPosition, taskId: string) => void): void;
  onLocation(
    heard: (position: BackgroundPosition, taskId: string) => void,
    failed: (error: unknown) => void,
  ): void;
  start(done: () => void, failed: (error: unknown) => void): void;
  stop(done: () => void, failed: (error: unknown) => void): void;
  /** Sends the positions that wait for a connection. */
  sync(done: () => void, failed: (error: unknown) => void): void;
  /** Deletes the positions that were not sent. */
  destroyLocations(done: () => void, failed: (error: unknown) => void): void;
  /** The phone may suspend the app again. */
  finish(taskId: string | number): void;
  /** Opens a mail to that address with the recorder's own log. */
  emailLog(address: string): void;
}

interface BackgroundPosition {
  readonly timestamp: number;
  readonly coords: {
    readonly latitude: number;
    readonly longitude: number;
    readonly altitude: number;
    readonly speed: number;
    readonly horizontalAccuracy: number;
    readonly course: number;
  };
}

/** Hands a destination to the phone's navigation app. Without a start it leads from where the phone is. */
export interface NavigatorPlugin {
  navigate(
    destination: string,
    start: string | null,
    done: () => void,
    failed: (error: unknown) => void,
  ): void;
}

interface PushPlugin {
  register(
    heard: (notification: { readonly alert: string }) => void,
    done: () => void,
    failed: (error: unknown) => void,
    options: object,
  ): void;
}

/** The customer service's own screens. The last two conversation callbacks are given the number of waiting messages. */
export interface SupportDeskPlugin {
  install(key: string, domain: string, appId: string): void;
  registerConversationCallbacks(
    ...callbacks: [() => void, () => void, () => void, (count: number) => void, (count: number) => void]
  ): void;
  setNameAndEmail(name: string, email: string): void;
  setUserIdentifier(id: string): void;
  showFAQs(): void;
  showConversation(): void;
  /** Asks whether to rate the app at that address. */
  showRateAlert(storeAddress: string): void;
}

/** The radio link to the engine device. */
export interface ZR48Plugin {
  scan(
    seconds: number,
    found: (device: { readonly name: string | null; readonly rssi: number; readonly id: string }) => void,
    failed: (error: unknown) => void,
  ): void;
  stopScan(): void;
  /** `ended` is also called when a connection that stood comes to its end. */
  connect(
    deviceId: string,
    connected: (peripheral: { readonly id: string }) => void,
    ended: () => void,
  ): void;
  determineWriteType(peripheral: { readonly id: string }): void;
  registerRxCallback(
    deviceId: string,
    received: (bytes: ArrayBuffer) => void,
    failed: (error: unknown) => void,
  ): void;
  requestDeviceInfo(deviceId: string, done: () => void, failed: (error: unknown) => void): void;
  /** Switches the stream of records on. */
  enable(): void;
}

import { platformName } from './device.ts';

export interface Position {
  /** Milliseconds since 1970. */
  readonly timestamp: number;
  readonly coords: {
    readonly latitude: number;
    readonly longitude: number;
    /** Metres. */
    readonly accuracy: number;
    readonly altitude: number | null;
    readonly speed: number | null;
    readonly heading: number | null;
  };
}

/** What keeps a position away, with the codes of web browsers. */
export const positionErrors = { denied: 1, unavailable: 2, timedOut: 3 } as const;

export class PositionError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
  }
}

export interface PositionRequest {
  readonly highAccuracy: boolean;
  /** How old a known position may be, in ms. */
  readonly maximumAge: number;
  /** In ms. */
  readonly timeout: number;
}

/** Where the phone is. Fails with a `PositionError`. */
export type FindPosition = (request: PositionRequest) => Promise<Position>;

/** The driver said no when Android offered to find positions with Google's help. */
const refusedHelp = 'OS-PLUG-GLOC-0009';
let isHelpRefused = false;

let question: Promise<string> | null = null;

/** Android shows one question at a time: whoever asks meanwhile waits for the same answer. */
export function askForLocation(): Promise<string> {
  question ??= import('@capacitor/geolocation')
    .then(async ({ Geolocation }) => (await Geolocation.requestPermissions()).location)
    .finally(() => {
      question = null;
    });
  return question;
}

export const findPosition: FindPosition = async ({ highAccuracy, maximumAge, timeout }) => {
  const { Geolocation } = await import('@capacitor/geolocation');
  try {
    let enableHighAccuracy = highAccuracy;
    // Else Android asks the driver at each call. The end of each question is a "resume", and that calls again.
    if (platformName() === 'android') {
      let state = await Geolocation.checkPermissions();
      // Nobody could ask as long as the phone's location was off.
      if (state.coarseLocation === 'prompt') {
        await askForLocation();
        state = await Geolocation.checkPermissions();
      }
      const { location, coarseLocation } = state;
      if (coarseLocation !== 'granted' || isHelpRefused)
        throw new PositionError(positionErrors.denied, 'Not allowed.');
      enableHighAccuracy &&= location === 'granted';
    }
    // After a position that was not found, the plug-in for the iPhone hears of none until it is told to start anew.
    if (platformName() === 'ios') await Geolocation.clearWatch({ id: 'none' });
    return await Geolocation.getCurrentPosition({ enableHighAccuracy, maximumAge, timeout });
  } catch (error) {
    const { code, message } = error as { code?: unknown; message: string };
    isHelpRefused ||= code === refusedHelp;
    throw new PositionError(typeof code === 'number' ? code : phoneErrorCode(code), message);
  }
};

function phoneErrorCode(code: unknown): number {
  switch (code) {
    case 'OS-PLUG-GLOC-0010':
      return positionErrors.timedOut;
    case 'OS-PLUG-GLOC-0003':
    case 'OS-PLUG-GLOC-0008':
    case refusedHelp:
      return positionErrors.denied;
    default:
      return positionErrors.unavailable;
  }
}

import type { ZR48Manager } from '../eld/ZR48Manager.ts';
import type { LocationManager } from '../location/LocationManager.ts';
import type { MapsService } from '../location/MapsService.ts';
import type { Clock } from '../platform/clock.ts';
import type { Remote } from '../remote/Remote.ts';
import type { AccountService } from '../services/AccountService.ts';
import type { LogCache } from '../services/cache/LogCache.ts';
import type { DefaultExceptionHandler } from '../services/DefaultExceptionHandler.ts';
import type { DriverSettingManager } from '../services/DriverSettingManager.ts';
import type { AppEvents } from '../services/events.ts';
import type { DriverLogCache } from '../services/heads/DriverLogCache.ts';
import type { DateManager } from '../services/hours/DateManager.ts';
import type { HoursOfServiceManager } from '../services/hours/HoursOfServiceManager.ts';
import type { RecapManager } from '../services/hours/RecapManager.ts';
import type { ImageManager } from '../services/ImageManager.ts';
import type { PageHistory } from '../services/PageHistory.ts';
import type { StillToCome } from '../services/StillToCome.ts';
import type { StorageKeys } from '../services/StorageKeys.ts';
import type { SupportDesk } from '../services/SupportDesk.ts';
import type {
  Selected,
  SelectedCarrier,
  SelectedContact,
  SelectedDutyStatusEvent,
  SelectedDutyStatusEvents,
  SelectedLogEvents,
  SendLogParameters,
} from '../services/selections.ts';
import type { TaskManager } from '../services/TaskManager.ts';
import type { Daos } from '../store/daos.ts';
import type { MessageManager } from '../sync/MessageManager.ts';
import type { NotificationManager } from '../sync/NotificationManager.ts';
import type { SyncManager } from '../sync/SyncManager.ts';

/** What lives as long as the app, as pages and side menus are given it. Made in `src/app/`. */
export interface AppServices {
  readonly clock: Clock;
  readonly events: AppEvents;
  readonly keys: StorageKeys;
  readonly toCome: StillToCome;
  readonly remote: Remote;
  readonly account: AccountService;
  readonly history: PageHistory;
  readonly tasks: TaskManager;
  readonly messages: MessageManager;
  readonly sync: SyncManager;
  readonly dates: DateManager;
  readonly cache: LogCache;
  /** Of the live store: what the cache has no look-up for. */
  readonly daos: Daos;
  readonly support: SupportDesk;
  readonly settings: DriverSettingManager;
  readonly exceptions: DefaultExceptionHandler;
  readonly notificationManager: NotificationManager;
  /** Null where the build names no maps service. */
  readonly maps: MapsService | null;
  readonly location: LocationManager;
  readonly images: ImageManager;
  readonly hos: HoursOfServiceManager;
  readonly driverLogs: DriverLogCache;
  /** The link to the engine device. */
  readonly eld: ZR48Manager;
  readonly recap: RecapManager;

  // What one page leaves for the next
  readonly selected: Selected;
  readonly selectedLogEvents: SelectedLogEvents;
  readonly selectedDutyStatusEvents: SelectedDutyStatusEvents;
  readonly selectedDutyStatusEvent: SelectedDutyStatusEvent;
  readonly selectedCarrier: SelectedCarrier;
  readonly selectedContact: SelectedContact;
  readonly sendLogParameters: SendLogParameters;
}

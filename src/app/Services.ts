import { ZR48Manager } from '../eld/ZR48Manager.ts';
import { LocationManager } from '../location/LocationManager.ts';
import { mapsServiceAt } from '../location/MapsService.ts';
import { ReverseGeoCode } from '../location/ReverseGeoCode.ts';
import { DashboardPage } from '../pages/dashboard/DashboardPage.ts';
import { watchBattery } from '../platform/battery.ts';
import { takePhoto } from '../platform/camera.ts';
import { systemClock } from '../platform/clock.ts';
import { DeviceFiles } from '../platform/files.ts';
import { findPosition } from '../platform/geolocation.ts';
import { getJson, http } from '../platform/http.ts';
import { LocalNotification } from '../platform/LocalNotification.ts';
import { watchNetwork } from '../platform/network.ts';
import { settings } from '../platform/settings.ts';
import { showPhoneHome } from '../platform/shell.ts';
import { type KeyValueStorage, storageSize } from '../platform/storage.ts';
import { LocalImage } from '../records/index.ts';
import { Remote } from '../remote/Remote.ts';
import { serverAddress } from '../remote/serverAddress.ts';
import { AccountService } from '../services/AccountService.ts';
import { DatabaseCleanupRepeatingTask } from '../services/cache/DatabaseCleanupRepeatingTask.ts';
import { LogCache } from '../services/cache/LogCache.ts';
import { DefaultExceptionHandler } from '../services/DefaultExceptionHandler.ts';
import { DriverSettingManager } from '../services/DriverSettingManager.ts';
import { AppEvents } from '../services/events.ts';
import { DriverLogCache } from '../services/heads/DriverLogCache.ts';
import { DateManager } from '../services/hours/DateManager.ts';
import { HoursOfServiceManager } from '../services/hours/HoursOfServiceManager.ts';
import { RecapManager } from '../services/hours/RecapManager.ts';
import { ImageManager } from '../services/ImageManager.ts';
import { PageHistory } from '../services/PageHistory.ts';
import { StillToCome } from '../services/StillToCome.ts';
import { StorageKeys } from '../services/StorageKeys.ts';
import { SupportDesk } from '../services/SupportDesk.ts';
import {
  Selected,
  SelectedCarrier,
  SelectedContact,
  SelectedDutyStatusEvent,
  SelectedDutyStatusEvents,
  SelectedLogEvents,
  SendLogParameters,
} from '../services/selections.ts';
import { TaskManager } from '../services/TaskManager.ts';
import { createDaos } from '../store/daos.ts';
import { EntityDao } from '../store/EntityDao.ts';
import { openStores } from '../store/EntityStore.ts';
import { createCipher } from '../store/secrets.ts';
import { MessageManager } from '../sync/MessageManager.ts';
import { NotificationManager } from '../sync/NotificationManager.ts';
import { PushRegistration } from '../sync/PushRegistration.ts';
import { SyncManager } from '../sync/SyncManager.ts';
import type { AppServices } from '../ui/AppServices.ts';
import { Owner } from '../ui/owner.ts';
import { alert, askPassword } from '../ui/shell/popups.ts';
import { toastError, toastSuccess } from '../ui/shell/toasts.ts';
import { DriverApp } from './DriverApp.ts';
import { PageHost } from './PageHost.ts';
import { pages } from './pages.ts';
import { runAll } from './runAll.ts';
import { watchUncaught } from './watchUncaught.ts';

/** What the services need of the phone, the screen and the build. */
class Surroundings {
  readonly clock = systemClock;
  readonly files = new DeviceFiles('kovrelin');
  readonly notifications = new LocalNotification();
  readonly takePhoto = takePhoto;
  readonly findPosition = findPosition;
  readonly watchBattery = watchBattery;
  readonly signInNamePrefix = settings.signInNamePrefix;
  readonly uploadAddress = serverAddress(settings.serverAddress, 'Location');
  readonly maps =
    settings.maps.address && settings.maps.key
      ? mapsServiceAt(settings.maps.address, settings.maps.key, getJson)
      : null;
  readonly push = settings.push;
  readonly toastError = toastError;
  readonly toastSuccess = toastSuccess;
  readonly watchUncaught = watchUncaught;
  readonly alert = (title: string, text: string) => void alert(new Owner(), title, text);
  readonly askPassword = (title: string, okText: string, cancelText: string) =>
    askPassword(new Owner(), title, okText, cancelText);

  readonly keys: StorageKeys;
  readonly toCome: StillToCome;
  readonly stores: ReturnType<typeof openStores>;
  readonly storedSize: () => number;

  constructor(
    protected readonly storage: KeyValueStorage,
    secretKey: Uint8Array,
    /** Where the pages appear. */
    protected readonly area: HTMLElement,
  ) {
    this.keys = new StorageKeys(storage);
    this.toCome = new StillToCome(storage);
    this.stores = openStores(storage, createCipher(secretKey));
    this.storedSize = () => storageSize(storage);
  }
}

/** The longest cycle that any rules have. */
const longestCycleDays = 14;

/**
 * Everything that lives as long as the app. Each service is given the whole of it and names what it uses; whatever is
 * made after a service is there by the time it is used.
 *
 * The services are made in the order of these fields, and that is the order in which they hear of an event.
 */
export class Services extends Surroundings implements AppServices {
  readonly events = new AppEvents();
  readonly daos = createDaos(this.stores.live);
  readonly localImages = new EntityDao(this.stores.live, LocalImage);
  readonly navigation: PageHost = new PageHost(pages, this.area, this, () => this.isSignedIn());
  readonly remote = new Remote({
    http,
    clock: this.clock,
    storage: this.storage,
    address: serverAddress(settings.serverAddress, 'bus'),
    watchNetwork,
    reLogin: () => this.account.reLogin(),
  });
  readonly isOnline = () => this.remote.isOnline();

  readonly account: AccountService = new AccountService(this);
  readonly history = new PageHistory(
    this.navigation,
    () => this.account.getLocalUser()?.accountId ?? null,
    this.keys,
    showPhoneHome,
    this.clock,
  );
  readonly selected = new Selected();
  readonly tasks = new TaskManager(this.clock);
  readonly messages: MessageManager = new MessageManager(this);
  readonly sync: SyncManager = new SyncManager(this);
  readonly dates: DateManager = new DateManager(this);
  readonly cache: LogCache = new LogCache(this);
  readonly selectedLogEvents = new SelectedLogEvents();
  readonly support = new SupportDesk(this.history);
  readonly selectedDutyStatusEvents = new SelectedDutyStatusEvents();
  readonly selectedDutyStatusEvent = new SelectedDutyStatusEvent(
    this.selectedDutyStatusEvents,
    this.cache,
    this.dates,
  );
  readonly settings: DriverSettingManager = new DriverSettingManager(this);
  readonly exceptions = new DefaultExceptionHandler(this.account);
  readonly notificationManager: NotificationManager = new NotificationManager(this);
  readonly places = new ReverseGeoCode(http, this.clock);
  readonly location: LocationManager = new LocationManager(this);
  readonly images: ImageManager = new ImageManager(this);
  readonly selectedContact = new SelectedContact();
  readonly selectedCarrier = new SelectedCarrier();
  readonly hos: HoursOfServiceManager = new HoursOfServiceManager(this);
  readonly driverLogs = new DriverLogCache(this);
  readonly sendLogParameters = new SendLogParameters();
  readonly eld = new ZR48Manager(this.events, this.clock);
  readonly dashboard: DashboardPage = new DashboardPage(this);
  readonly pushRegistration = new PushRegistration(this);
  readonly recap: RecapManager = new RecapManager(this);
  readonly driverApp: DriverApp = new DriverApp(this, this.navigation);

  isSignedIn(): boolean {
    return this.account.getLocalUser() !== null;
  }

  /** What the clean-up has to leave on the phone. */
  readonly cycleDays = () => this.hos.activeValidator()?.cycleDays ?? longestCycleDays;

  /** What runs for a driver in the background and ends with the sign-out. */
  readonly activities = [
    () => this.sync.cancel(),
    () => this.location.stopTracking(),
    () => this.pushRegistration.destroy(),
    () => this.messages.unsubscribeAll(),
  ];

  /** Everything that keeps or shows something of a driver. */
  get traces(): readonly { clear(): unknown }[] {
    return [
      this.toCome,
      this.cache,
      this.recap,
      this.images,
      this.history,
      this.selected,
      this.selectedLogEvents,
      this.selectedDutyStatusEvents,
      this.selectedDutyStatusEvent,
      this.selectedCarrier,
      this.selectedContact,
      this.sendLogParameters,
      this.dashboard,
      this.driverApp,
    ];
  }

  /** Begins the work, now that everybody listens. The tasks run in the order in which they are handed over here. */
  async start(): Promise<void> {
    runAll({
      // First, because whatever begins here must know whether there is a connection.
      'connect to the server': () => this.remote.start(),
      // Before the synchronisation, which takes seconds: whoever wakes his phone looks at his status.
      'plan the look for notifications': () => this.notificationManager.registerTask(),
      'plan the synchronisation': () => this.sync.init(),
      'plan the clean-up of the storage': () => this.tasks.addTask(new DatabaseCleanupRepeatingTask(this)),
      'load the list of places': () => this.places.load().then(() => this.location.nameLastLocation()),
      'plan the exchange of pictures': () => this.images.init(),
      'plan the recap': () => this.recap.init(),
    });
    this.navigation.keep('DashboardPage', this.dashboard);
    await this.driverApp.start();
    this.messages.connect();
  }
}

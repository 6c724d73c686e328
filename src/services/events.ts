import type { HOSSummary } from '../hos/HOSSummary.ts';
import type {
  Address,
  DefaultViolationMessage,
  DutyStatusLogEvent,
  MessagePost,
  RecordBase,
} from '../records/index.ts';

/** Whose change it is: the driver's is stored and goes on to the server, the server's is in the store already. */
export type ChangedBy = 'driver' | 'server';

/** Entity types travel as full type names, such as "com.kovrelin.transportation.assets.data.DriverTrip". */
type TypeName = string;

export type LinkId =
  'Dashboard' | 'Logs' | 'Messages' | 'Settings' | 'EnforcementView' | 'Vehicles' | 'Loads';

/** What happened, and what is told about it. `null`: the name says it all. */
export interface AppEventDetails {
  AddressChanged: { address: Address };
  BackButtonVisibility: { visible: boolean; label: string };
  /** The last retries of the server connection failed, or it was closed. */
  BusError: null;
  CacheEntityAdded: { entity: RecordBase };
  CacheEntityUpdated: { entity: RecordBase };
  /** The record is `null` when it was gone before it could be told. */
  CacheEntityDeleted: { entity: RecordBase | null };
  CacheLoaded: { entityType: TypeName };
  /** In a moment. The phone may end the app meanwhile. */
  CameraOpens: null;
  /** `date`: the start of the newly selected day. */
  DateChanged: { date: number };
  /** `showDate` puts the selected day in the title; otherwise the arrows are the page's own. */
  DateSelectionEnabled: { showDate: boolean; previousEnabled: boolean; nextEnabled: boolean };
  /** `isSent`: the server has the post; otherwise it took none. */
  DeletePendingMessagePost: { post: MessagePost; isSent: boolean };
  DoneButtonClicked: null;
  /** `icon`: the name of the icon before the label. */
  DoneButtonVisibility: { visible: boolean; label: string; icon: string | null };
  ELDConnected: null;
  ELDConnecting: { deviceId: string };
  ELDScanCompleted: null;
  ELDScanStarted: null;
  EnforcementViewEnabled: { enabled: boolean };
  LinkEvent: { link: LinkId };
  LocalUserAvailable: null;
  LocationChanged: null;
  LogPopoverVisibility: { visible: boolean };
  NavigationEnabled: { enabled: boolean };
  MessagesRead: null;
  NewMessagePosts: { posts: readonly MessagePost[] };
  NextButtonClicked: null;
  PendingMessagePost: { post: MessagePost };
  PopoverVisibility: { visible: boolean };
  PreviousButtonClicked: null;
  /** Today as judged up to `validationEnd`. */
  RecapUpdateEvent: {
    dayStart: number;
    validationEnd: number;
    dutyStatusEvents: readonly DutyStatusLogEvent[];
    summary: HOSSummary;
    violations: readonly DefaultViolationMessage[];
  };
  /**
   * Told at once, for what must be stored along with the change; pages hear of it a moment later. A record that is gone is
   * still in the cache.
   */
  RecordChanges: { entity: RecordBase; isGone: boolean; changedBy: ChangedBy };
  SentMessagePost: { post: MessagePost };
  SetHeaderTitle: { title: string };
  SyncComplete: null;
  SyncEvent: { entityType: TypeName };
  /** Names `LogEvent` or `Notification` for all their kinds. */
  SyncRequired: { entityTypeName: TypeName };
  SyncStart: null;
  /** The selected time has moved to another minute. */
  TimeChanged: null;
}

export type AppEventType = keyof AppEventDetails;
export type Observer<T extends AppEventType> = (detail: AppEventDetails[T]) => void;

/** How services and pages tell each other what happened, without knowing who listens. */
export class AppEvents {
  private readonly observers = new Map<AppEventType, Observer<never>[]>();

  /** Observers hear an event in the order in which they subscribed. Returns the end of the subscription. */
  on<T extends AppEventType>(type: T, observer: Observer<T>): () => void {
    const subscription: Observer<T> = (detail) => observer(detail);
    this.observers.set(type, [...(this.observers.get(type) ?? []), subscription]);
    return () => {
      const others = this.observers.get(type)?.filter((other) => other !== subscription) ?? [];
      this.observers.set(type, others);
    };
  }

  /** Every observer has run when this returns; one that fails does not keep the event from the others. */
  fire<T extends AppEventType>(
    type: T,
    ...[detail]: AppEventDetails[T] extends null ? [] : [AppEventDetails[T]]
  ): void {
    // The list is replaced, never changed: whoever subscribes or leaves meanwhile does not alter this delivery.
    for (const observer of (this.observers.get(type) ?? []) as Observer<T>[]) {
      try {
        observer((detail ?? null) as AppEventDetails[T]);
      } catch (error) {
        console.error(`An observer of ${type} failed.`, error);
      }
    }
  }
}

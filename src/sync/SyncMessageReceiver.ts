import {
  AssetMessageCommand,
  CargoManifest,
  Carrier,
  DriverAuthorization,
  DriverCargoManifest,
  DriverCodriver,
  DriverContact,
  DriverLog,
  DriverSetting,
  DriverTerminal,
  DriverVehicle,
  LogEvent,
  MessagePost,
  type RecordClass,
  simpleName,
  Terminal,
  Vehicle,
} from '../records/index.ts';
import type { AppEvents } from '../services/events.ts';
import type { Message } from '../wire/index.ts';
import type { SyncManager } from './SyncManager.ts';

/** What it needs of the other services. */
export interface ReceiverSurroundings {
  readonly events: AppEvents;
  readonly sync: Pick<SyncManager, 'isExchanging'>;
}

const whenever = (type: RecordClass, ...commands: AssetMessageCommand[]) =>
  commands.map((command) => [command, type] as const);

/** What the app asks for when the server announces a change; it ignores all other announcements. */
const changedTypes: ReadonlyMap<string, RecordClass> = new Map([
  ...whenever(Vehicle, 'VEHICLE_ADDED', 'VEHICLE_UPDATED', 'VEHICLE_DELETED'),
  ...whenever(Carrier, 'CARRIER_ADDED', 'CARRIER_UPDATED', 'CARRIER_DELETED'),
  ...whenever(Terminal, 'TERMINAL_ADDED', 'TERMINAL_UPDATED', 'TERMINAL_DELETED'),
  ...whenever(MessagePost, 'MESSAGE_POST_ADDED'),
  ...whenever(DriverSetting, 'DRIVER_SETTING_ADDED', 'DRIVER_SETTING_UPDATED'),
  ...whenever(DriverTerminal, 'DRIVER_TERMINAL_ADDED', 'DRIVER_TERMINAL_UPDATED', 'DRIVER_TERMINAL_DELETED'),
  ...whenever(DriverContact, 'DRIVER_CONTACT_ADDED', 'DRIVER_CONTACT_UPDATED', 'DRIVER_CONTACT_DELETED'),
  ...whenever(DriverCodriver, 'DRIVER_CODRIVER_ADDED', 'DRIVER_CODRIVER_UPDATED', 'DRIVER_CODRIVER_DELETED'),
  ...whenever(DriverVehicle, 'DRIVER_VEHICLE_ADDED', 'DRIVER_VEHICLE_UPDATED', 'DRIVER_VEHICLE_DELETED'),
  ...whenever(DriverAuthorization, 'DRIVER_AUTHORIZATION_ADDED', 'DRIVER_AUTHORIZATION_UPDATED'),
  ...whenever(DriverLog, 'DRIVER_LOG_ADDED'),
  ...whenever(LogEvent, 'DUTY_STATUS_ADDED'),
  ...whenever(CargoManifest, 'CARGO_MANIFEST_ADDED', 'CARGO_MANIFEST_UPDATED', 'CARGO_MANIFEST_DELETED'),
  ...whenever(DriverCargoManifest, 'DRIVER_CARGO_ADDED', 'DRIVER_CARGO_UPDATED', 'DRIVER_CARGO_DELETED'),
]);

/** Hears what the server says on the topics of the driver and his accounts. */
export function receiveAssetCommand({ events, sync }: ReceiverSurroundings, message: Message): void {
  let command: AssetMessageCommand;
  try {
    command = AssetMessageCommand.of(`${message.get('CommandType')}`);
  } catch (error) {
    console.error(`An error occurred in the message handler ${(error as Error).message}.`);
    return;
  }
  console.info(`command : ${command} received.`);
  const type = changedTypes.get(command);
  // The exchange that is under way brings the change.
  if (type && !sync.isExchanging(type)) {
    console.info(`ADDING ${simpleName(type)} SYNC REQUIRED`);
    events.fire('SyncRequired', { entityTypeName: type.type });
  }
}

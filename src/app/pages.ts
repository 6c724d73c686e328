import { DeviceFiles } from '../platform/files.ts';
import type { PageName } from '../services/PageName.ts';
import type { AppServices } from '../ui/AppServices.ts';
import type { Page } from '../ui/Page.ts';

export type PageClass = new (app: AppServices) => Page;

/** Each page's module exports its class under the page's name. */
export type PageTable = { readonly [Name in PageName]?: () => Promise<Record<Name, PageClass>> };

/** Every page but the dashboard, which is made at the start and kept. */
export const pages: Required<Omit<PageTable, 'DashboardPage'>> = {
  AddressFormPage: () => import('../pages/address/AddressFormPage.ts'),
  AlertsPage: () => import('../pages/messages/AlertsPage.ts'),
  CargoDeliveryFormPage: () => import('../pages/loads/CargoDeliveryFormPage.ts'),
  CargoFormPage: () => import('../pages/loads/CargoFormPage.ts'),
  CargoManifestSelectPage: () => import('../pages/loads/CargoManifestSelectPage.ts'),
  CargoManifestsPage: () => import('../pages/loads/CargoManifestsPage.ts'),
  CargoPickupFormPage: () => import('../pages/loads/CargoPickupFormPage.ts'),
  CarrierFormPage: () => import('../pages/carrier/CarrierFormPage.ts'),
  CarrierItemSelectPage: () => import('../pages/carrier/CarrierItemSelectPage.ts'),
  CarrierSelectPage: () => import('../pages/loads/CarrierSelectPage.ts'),
  CarrierSetupFormPage: () => import('../pages/carrier/CarrierSetupFormPage.ts'),
  CarrierSetupPage: () => import('../pages/carrier/CarrierSetupPage.ts'),
  ChangePasswordPage: () => import('../pages/settings/ChangePasswordPage.ts'),
  CommentFormPage: () => import('../pages/records/CommentFormPage.ts'),
  ContactSearchPage: () => import('../pages/people/ContactSearchPage.ts'),
  ContactsPage: () => import('../pages/people/ContactsPage.ts'),
  DVIRSignatureEdit: () => import('../pages/inspections/DVIRSignatureEdit.ts'),
  DeauthorizeAccountPage: () => import('../pages/settings/DeauthorizeAccountPage.ts'),
  DriverCargoManifestSelectPage: () => import('../pages/loads/DriverCargoManifestSelectPage.ts'),
  DriverCodriverFormPage: () => import('../pages/people/DriverCodriverFormPage.ts'),
  DriverLogFormPage: () => import('../pages/records/DriverLogFormPage.ts'),
  DriverTerminalFormPage: () => import('../pages/carrier/DriverTerminalFormPage.ts'),
  DriverTerminalsPage: () => import('../pages/logs/DriverTerminalsPage.ts'),
  DriverTripsPage: () => import('../pages/trips/DriverTripsPage.ts'),
  DriverVehiclesPage: () => import('../pages/vehicles/DriverVehiclesPage.ts'),
  DutyStatusFormPage: () => import('../pages/duty/DutyStatusFormPage.ts'),
  EditLogsPage: () => import('../pages/duty/EditLogsPage.ts'),
  EmailFaxPage: () => import('../pages/sending/EmailFaxPage.ts'),
  EnforcementPage: () => import('../pages/logs/EnforcementPage.ts'),
  EnforcementView: () => import('../pages/logs/EnforcementView.ts'),
  ExpenseFormPage: () => import('../pages/records/ExpenseFormPage.ts'),
  FuelFormPage: () => import('../pages/records/FuelFormPage.ts'),
  HelpPage: () => import('../pages/help/HelpPage.ts'),
  LicensePage: () => import('../pages/help/LicensePage.ts'),
  LogsPage: () => import('../pages/logs/LogsPage.ts'),
  MaintenanceFormPage: () => import('../pages/records/MaintenanceFormPage.ts'),
  MessagesPage: () => import('../pages/messages/MessagesPage.ts'),
  MyAccountPage: () => import('../pages/settings/MyAccountPage.ts'),
  PrivacyPage: () => import('../pages/help/PrivacyPage.ts'),
  RevenueFormPage: () => import('../pages/records/RevenueFormPage.ts'),
  ScaleFormPage: () => import('../pages/records/ScaleFormPage.ts'),
  SettingsPage: () => import('../pages/settings/SettingsPage.ts'),
  SettingsSetupPage: () => import('../pages/settings/SettingsSetupPage.ts'),
  ShareAppPage: () => import('../pages/help/ShareAppPage.ts'),
  SharedAccountPage: () => import('../pages/settings/SharedAccountPage.ts'),
  ShowAllLogEvents: () => import('../pages/logs/ShowAllLogEvents.ts'),
  ShowAllRecordsPage: () => import('../pages/logs/ShowAllRecordsPage.ts'),
  SignatureEdit: () => import('../pages/sending/SignatureEdit.ts'),
  SigninPage: () => import('../pages/signin/SigninPage.ts'),
  StateLineFormPage: () => import('../pages/records/StateLineFormPage.ts'),
  TerminalFormPage: () => import('../pages/carrier/TerminalFormPage.ts'),
  TerminalSelectPage: () => import('../pages/carrier/TerminalSelectPage.ts'),
  TerminateDriverTerminalPage: () => import('../pages/settings/TerminateDriverTerminalPage.ts'),
  TrailerIssuesPage: () => import('../pages/inspections/TrailerIssuesPage.ts'),
  TripEndFormPage: () => import('../pages/trips/TripEndFormPage.ts'),
  TripStartFormPage: () => import('../pages/trips/TripStartFormPage.ts'),
  TruckIssuesPage: () => import('../pages/inspections/TruckIssuesPage.ts'),
  VehicleDropoffFormPage: () => import('../pages/vehicles/VehicleDropoffFormPage.ts'),
  VehicleFormPage: () => import('../pages/vehicles/VehicleFormPage.ts'),
  VehicleInspectionFormPage: () => import('../pages/inspections/VehicleInspectionFormPage.ts'),
  VehicleListPage: () => import('../pages/vehicles/VehicleListPage.ts'),
  VehiclePickupFormPage: () => import('../pages/vehicles/VehiclePickupFormPage.ts'),
  VehicleTypePage: () => import('../pages/vehicles/VehicleTypePage.ts'),
  VehicleTypeSelectPage: () => import('../pages/vehicles/VehicleTypeSelectPage.ts'),
  VehiclesPage: () => import('../pages/vehicles/VehiclesPage.ts'),
  YardWorkFormPage: () => import('../pages/records/YardWorkFormPage.ts'),
  ZR48DevicesPage: () => import('../pages/devices/ZR48DevicesPage.ts'),
};

/** Long enough for the first page to have the phone for itself. */
const headStart = 5000;

/** Loads the pages that have not been opened yet: later there may be no connection. */
export function loadPagesLater(): void {
  setTimeout(async () => {
    const others = [
      () => import('../ui/ionicLater.ts'),
      () => import('../ui/fields/datePickers.ts'),
      // In a browser, what keeps the pictures comes with the first use.
      () => new DeviceFiles('kovrelin').read('none'),
    ];
    for (const load of [...others, ...Object.values(pages)]) {
      await load().catch((error) => console.warn('A page could not be loaded ahead.', error));
    }
  }, headStart);
}

import type { AppServices } from '../../ui/AppServices.ts';
import { IssueChecklist } from './IssueChecklist.ts';

/** What can be wrong with a truck or bus. */
export class TruckIssuesPage extends IssueChecklist {
  constructor(app: AppServices) {
    super(app, [
      'airCompressor',
      'airLines',
      'alternator',
      'battery',
      'body',
      'brakeAccessories',
      'tractorBrakes',
      'clutch',
      'defroster',
      'driveLine',
      'engine',
      'exhaust',
      'fifthWheel',
      'frontAxle',
      'fuelTanks',
      'heater',
      'horn',
      'tractorLights',
      'mirrors',
      'muffler',
      'oilPressure',
      'radiator',
      'rearEnd',
      'reflectors',
      'safetyEquipment',
      'tractorSprings',
      'starter',
      'tachoGraph',
      'tractorTires',
      'tireChains',
      'transmission',
      'wheels',
      'windows',
      'windshieldWipers',
      'tractorOther',
    ]);
  }
}

import type { AppServices } from '../../ui/AppServices.ts';
import { IssueChecklist } from './IssueChecklist.ts';

/** What can be wrong with a trailer. */
export class TrailerIssuesPage extends IssueChecklist {
  constructor(app: AppServices) {
    super(app, [
      'brakeConnections',
      'trailerBrakes',
      'trailerCouplingDevices',
      'doors',
      'hitch',
      'kingPin',
      'landingGear',
      'trailerLights',
      'roof',
      'trailerSprings',
      'tarpaulin',
      'trailerTires',
      'trailerWheels',
      'trailerOther',
    ]);
  }
}

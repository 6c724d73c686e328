import { ownDriverUuid } from '../../records/index.ts';
import { propose } from '../../services/codrivers.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { PersonSearch } from './PersonSearch.ts';

/** Proposes a pairing to another driver. It is stored here and needs no connection. */
export class DriverCodriverFormPage extends PersonSearch {
  constructor(app: AppServices) {
    super(app, {
      title: 'New Codriver',
      labels: ['Email', 'First Name', 'Last Name'],
      role: 'codriver',
      notFound: 'Not found, please enter new codriver information.',
    });
  }

  protected add(): void {
    const { accountId, app } = this;
    propose(app, ownDriverUuid(accountId), accountId);
  }
}

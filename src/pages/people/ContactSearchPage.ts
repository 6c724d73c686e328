import { DriverContact } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { askServer } from '../../ui/forms/askServer.ts';
import { toastSuccess } from '../../ui/shell/toasts.ts';
import { PersonSearch } from './PersonSearch.ts';

/** Asks another driver to become a contact. The server keeps the contacts; the phone learns of them from it. */
export class ContactSearchPage extends PersonSearch {
  constructor(app: AppServices) {
    super(app, {
      title: 'Add Contact',
      labels: ['Email:', 'First Name:', 'Last Name:'],
      role: 'contact',
      notFound: 'Not found, please enter contact name.',
    });
  }

  protected async add(...person: [email: string, firstName: string, lastName: string]): Promise<void> {
    const { app, busyHeader, owner } = this;
    await askServer(app, owner, busyHeader, 'addDriverContact', person, (_, isAwaited) => {
      app.events.fire('SyncRequired', { entityTypeName: DriverContact.type });
      if (isAwaited) return;
      this.view.validationPanel.clear();
      toastSuccess('Your contact has been saved.');
    });
  }
}

import { ExpenseLogEvent, ExpenseType, PaymentMethod } from '../../records/index.ts';
import { ExpenseCategoriesManager } from '../../services/ExpenseCategoriesManager.ts';
import { Template } from '../../ui/binder.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { pictureField } from '../../ui/fields/PictureField.ts';
import { suggestingBox } from '../../ui/fields/SuggestingTextBox.ts';
import { numberBox, textBox } from '../../ui/fields/textBoxes.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { attachPosition, businessBox } from '../../ui/forms/places.ts';
import html from './ExpenseFormPage.html?raw';

const template = new Template('ExpenseFormPage', html);

export class ExpenseFormPage extends LogEventPage<ExpenseLogEvent> {
  override readonly header = { title: 'Expense Record' };
  protected readonly type = ExpenseLogEvent;
  protected readonly view = template.bind(this.owner, {
    time: dateTimeBox,
    provider: businessBox(this.app),
    type: listSelect<ExpenseType>(),
    category: suggestingBox(ExpenseCategoriesManager.getCategories),
    cost: numberBox,
    paymentMethod: listSelect<PaymentMethod>(),
    invoiceNumber: textBox,
    comments: textBox,
    pictureBase64: pictureField(this.app.images),
    ...formMessages,
  });
  protected override readonly checked = [this.view.cost];

  protected override propose(record: ExpenseLogEvent): void {
    record.type ??= 'Reimbursable';
  }

  protected fill(): void {
    const { form, view } = this;
    view.type.items = ExpenseType.names;
    view.paymentMethod.items = PaymentMethod.names;
    form
      .attach(view, 'provider', 'type', 'category', 'cost', 'paymentMethod', 'invoiceNumber', 'comments')
      .attach(view, 'pictureBase64');
    attachPosition(form, view.provider);
    this.enterOrder = [view.provider, view.category, view.cost, view.invoiceNumber, view.comments];
  }
}

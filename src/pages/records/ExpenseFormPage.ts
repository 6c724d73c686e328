import { ExpenseLogEvent, ExpenseType, PaymentMethod } from '../../records/index.ts';
import { ExpenseCategoriesManager } from '../../services/ExpenseCategoriesManager.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { pictureField } from '../../ui/fields/PictureField.ts';
import { suggestingBox } from '../../ui/fields/SuggestingTextBox.ts';
import { numberBox, textBox } from '../../ui/fields/textBoxes.ts';
import { formOf, heading, picture, row } from '../../ui/forms/formOf.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { businessBox, placed } from '../../ui/forms/placeBoxes.ts';
import { timeRow } from '../../ui/forms/times.ts';

export class ExpenseFormPage extends LogEventPage<ExpenseLogEvent> {
  override readonly header = { title: 'Expense Record' };
  protected readonly type = ExpenseLogEvent;
  protected readonly view = formOf(this.owner, 'expenseFormContent', {
    time: timeRow(this.app),
    provider: row('Provider', businessBox(this.app), placed()),
    type: row('Type', listSelect<ExpenseType>({ items: ExpenseType.names })),
    category: row('Category', suggestingBox(ExpenseCategoriesManager.getCategories)),
    cost: row('Cost', numberBox),
    optional: heading('Optional'),
    paymentMethod: row('Payment Method', listSelect<PaymentMethod>({ items: PaymentMethod.names })),
    invoiceNumber: row('Invoice #', textBox),
    comments: row('Comment', textBox),
    pictureBase64: picture(pictureField(this.app.images)),
  });
  protected override readonly checked = [this.view.cost];

  protected override propose(): Partial<ExpenseLogEvent> {
    return { type: 'Reimbursable' };
  }
}

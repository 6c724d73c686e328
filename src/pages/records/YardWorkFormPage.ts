import { twoDecimals, YardWorkLogEvent, YardWorkType } from '../../records/index.ts';
import { Template } from '../../ui/binder.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { resultField } from '../../ui/fields/ResultField.ts';
import { numberBox, textBox } from '../../ui/fields/textBoxes.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import html from './YardWorkFormPage.html?raw';

const template = new Template('YardWorkFormPage', html);

export class YardWorkFormPage extends LogEventPage<YardWorkLogEvent> {
  override readonly header = { title: 'Yard Work' };
  protected readonly type = YardWorkLogEvent;
  protected readonly view = template.bind(this.owner, {
    time: dateTimeBox,
    type: listSelect<YardWorkType>(),
    hours: numberBox,
    rate: numberBox,
    comments: textBox,
    totalCompensation: resultField,
    ...formMessages,
  });
  protected override readonly checked = [this.view.hours, this.view.type];

  protected override propose(record: YardWorkLogEvent): void {
    record.hourlyRate ??= this.app.keys.getHourlyRate();
  }

  protected fill(record: YardWorkLogEvent): void {
    const { form, view } = this;
    view.type.items = YardWorkType.names;
    form.attach(view, 'type', 'hours', 'comments');
    const { hourlyRate, id } = record;
    // Whoever has never entered a rate is offered the one in the template.
    if (id === null && hourlyRate === null) record.hourlyRate = view.rate.value;
    else view.rate.value = hourlyRate;
    // A rate that the driver only clears stays.
    view.rate.onChange(() => form.set('hourlyRate', view.rate.value ?? hourlyRate));
    this.enterOrder = [view.hours, view.rate, view.comments];

    const showTotal = () => {
      const total = (view.rate.value ?? 0) * (record.hours ?? 0);
      view.totalCompensation.show(total === 0 ? null : `Total compensation: $${twoDecimals(total)}`);
    };
    for (const box of [view.hours, view.rate]) box.onChange(showTotal);
    showTotal();
  }

  protected override check(): boolean | Promise<boolean> {
    const { hourlyRate } = this.form.record;
    if (hourlyRate !== null) this.app.keys.putHourlyRate(hourlyRate);
    return super.check();
  }
}

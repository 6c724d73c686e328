import { twoDecimals, YardWorkLogEvent, YardWorkType } from '../../records/index.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { numberBox, payBox, textBox } from '../../ui/fields/textBoxes.ts';
import { formOf, result, row } from '../../ui/forms/formOf.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { timeRow } from '../../ui/forms/times.ts';

/** Offered to whoever has never entered a rate. */
const usualRate = '20.0';

export class YardWorkFormPage extends LogEventPage<YardWorkLogEvent> {
  override readonly header = { title: 'Yard Work' };
  protected readonly type = YardWorkLogEvent;
  protected readonly view = formOf(this.owner, 'yardWorkFormContent', {
    time: timeRow(this.app),
    type: row('Type', listSelect<YardWorkType>({ items: YardWorkType.names })),
    hours: row('Hours', numberBox),
    rate: row('Rate $/Hr:', payBox, null),
    comments: row('Comments', textBox),
    totalCompensation: result(),
  });
  protected override readonly checked = [this.view.hours, this.view.type];

  protected override propose(): Partial<YardWorkLogEvent> {
    return { hourlyRate: this.app.keys.getHourlyRate() };
  }

  protected override fill(record: YardWorkLogEvent): void {
    const { form, view } = this;
    const { hourlyRate, id } = record;
    view.rate.value = hourlyRate;
    if (id === null && hourlyRate === null) {
      view.rate.text = usualRate;
      record.hourlyRate = view.rate.value;
    }
    // A rate that the driver only clears stays.
    view.rate.onChange(() => form.set('hourlyRate', view.rate.value ?? hourlyRate));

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

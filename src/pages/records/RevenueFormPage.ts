import { CargoManifest, RevenueLogEvent, RevenueType, twoDecimals } from '../../records/index.ts';
import { hourMs } from '../../time/zones.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { numberBox, payBox, textBox } from '../../ui/fields/textBoxes.ts';
import { loadSelect } from '../../ui/forms/choices.ts';
import { formOf, result, row } from '../../ui/forms/formOf.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { timeRow } from '../../ui/forms/times.ts';
import { takenOver } from '../../ui/forms/units.ts';

/** The figures from which pay is worked out, with what the driver reads where one is missing. */
const figures = {
  gross: 'Gross is required',
  percentage: 'Percentage is required',
  distanceRate: 'Rate is required',
  totalDistance: 'Distance is required',
  hourlyRate: 'Hourly rate is required',
  hours: 'Hours is required',
};
type Figure = keyof typeof figures;
const figureNames = Object.keys(figures) as Figure[];

/** The figures of each way of pay: those that are shown, and those required, in the order of their messages. */
const formulas: Record<
  RevenueType,
  { readonly shown: readonly Figure[]; readonly required: readonly Figure[] }
> = {
  RatePerMile: { shown: ['distanceRate', 'totalDistance'], required: ['distanceRate', 'totalDistance'] },
  PercentageOfGross: { shown: ['gross', 'percentage', 'totalDistance'], required: ['percentage', 'gross'] },
  FixedPay: { shown: ['gross', 'totalDistance'], required: ['totalDistance', 'gross'] },
  RatePerHour: { shown: ['hourlyRate', 'hours'], required: ['hourlyRate', 'hours'] },
};

export class RevenueFormPage extends LogEventPage<RevenueLogEvent> {
  override readonly header = { title: 'Revenue Record' };
  protected readonly type = RevenueLogEvent;
  protected readonly view = formOf(this.owner, 'revenueFormContent', {
    time: timeRow(this.app),
    load: row('Load', loadSelect(this.app.cache), 'manifestUuid'),
    type: row('Type', listSelect<RevenueType>({ items: RevenueType.names })),
    gross: row('Gross', numberBox),
    percentage: row('Percentage', numberBox),
    distanceRate: row('Rate ($/mi.)', payBox),
    totalDistance: row('Distance Mi.', numberBox),
    hourlyRate: row('Rate $/Hr', payBox),
    hours: row('Hours', numberBox),
    comments: row('Comments', textBox),
    totalOne: result(),
  });
  protected override readonly checked = [this.view.type];

  protected override propose(): Partial<RevenueLogEvent> {
    const last = this.app.keys.getLastRevenueType();
    return { type: RevenueType.names.find((name) => name === last) ?? 'RatePerMile' };
  }

  protected override fill(record: RevenueLogEvent): void {
    const { app, form, view } = this;
    const distanceUnits = record.distanceUnits ?? app.settings.distanceUnit();
    record.distanceUnits = distanceUnits;
    const unit = distanceUnits === 'MILE' ? 'Mi.' : 'Km.';
    view.distanceRate.label = `Rate ($/${unit.toLowerCase()})`;
    view.totalDistance.label = `Distance ${unit}`;
    form.onChange((name, load, before) => {
      if (name !== 'manifestUuid') return;
      const figures = this.#figuresOf(load, distanceUnits);
      const earlier = this.#figuresOf(before, distanceUnits);
      for (const figure of ['totalDistance', 'hours'] as const) {
        // What came from the other load goes with it.
        const isFromLoad = figures[figure] !== null || record[figure] === earlier[figure];
        if (isFromLoad) form.set(figure, figures[figure]);
      }
    });

    const showPay = () => {
      const { type } = record;
      const shown = type === null ? [] : formulas[type].shown;
      for (const name of figureNames) view[name].hidden = !shown.includes(name);
      const pay = record.shownPay();
      const isTotal = type === 'RatePerMile' || type === 'RatePerHour';
      view.totalOne.show(
        pay === null ? null : `$${twoDecimals(pay)}`,
        isTotal ? 'Total revenue' : `Revenue/${unit}`,
      );
    };
    form.onChange(showPay);
    showPay();
  }

  /** A load says how far it goes and how long it takes. */
  #figuresOf(uuid: unknown, distanceUnits: string): Pick<RevenueLogEvent, 'totalDistance' | 'hours'> {
    const load = this.app.cache.findByUuid(CargoManifest, uuid as string | null) ?? new CargoManifest();
    const { routedDistance, routedDistanceUnits, scheduledDeliveryTime, scheduledPickupTime } = load;
    const isScheduled = scheduledPickupTime !== null && scheduledDeliveryTime !== null;
    return {
      totalDistance: takenOver(routedDistance, routedDistanceUnits, distanceUnits),
      hours: isScheduled ? (scheduledDeliveryTime - scheduledPickupTime) / hourMs : null,
    };
  }

  protected override async check(): Promise<boolean> {
    const { form, view } = this;
    const { record } = form;
    const required = record.type === null ? [] : formulas[record.type].required;
    const missing = required.filter((name) => record[name] === null && view[name].problem === null);
    for (const name of missing) view.validationPanel.addMessage(figures[name], view[name]);
    return (await super.check()) && missing.length === 0;
  }

  protected override leave(): void {
    const { type } = this.form.record;
    if (type !== null) this.app.keys.putLastRevenueType(type);
    super.leave();
  }
}

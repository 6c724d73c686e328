import './fields.css';

/** Puts the row's label above its value, where Ionic has those of a text box. Both can change. */
export function labelAndValue(row: HTMLElement): {
  readonly label: HTMLElement;
  readonly value: HTMLElement;
} {
  const [label, value] = [document.createElement('div'), document.createElement('div')];
  label.className = 'field-label';
  label.textContent = row.getAttribute('label');
  value.className = 'field-value';
  const texts = document.createElement('ion-label');
  texts.append(label, value);
  row.classList.add('field');
  row.prepend(texts);
  return { label, value };
}

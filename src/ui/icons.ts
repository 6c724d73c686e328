import warning from '@tabler/icons/filled/alert-triangle.svg?raw';
import alarm from '@tabler/icons/outline/alarm.svg?raw';
import armchair from '@tabler/icons/outline/armchair.svg?raw';
import bed from '@tabler/icons/outline/bed.svg?raw';
import bell from '@tabler/icons/outline/bell.svg?raw';
import briefcase from '@tabler/icons/outline/briefcase.svg?raw';
import bus from '@tabler/icons/outline/bus.svg?raw';
import cash from '@tabler/icons/outline/cash.svg?raw';
import chartLine from '@tabler/icons/outline/chart-line.svg?raw';
import check from '@tabler/icons/outline/check.svg?raw';
import chevronLeft from '@tabler/icons/outline/chevron-left.svg?raw';
import chevronRight from '@tabler/icons/outline/chevron-right.svg?raw';
import clipboardCheck from '@tabler/icons/outline/clipboard-check.svg?raw';
import clipboardText from '@tabler/icons/outline/clipboard-text.svg?raw';
import clock from '@tabler/icons/outline/clock.svg?raw';
import crane from '@tabler/icons/outline/crane.svg?raw';
import currentLocation from '@tabler/icons/outline/current-location.svg?raw';
import dots from '@tabler/icons/outline/dots.svg?raw';
import dotsVertical from '@tabler/icons/outline/dots-vertical.svg?raw';
import fileText from '@tabler/icons/outline/file-text.svg?raw';
import forklift from '@tabler/icons/outline/forklift.svg?raw';
import gasStation from '@tabler/icons/outline/gas-station.svg?raw';
import help from '@tabler/icons/outline/help.svg?raw';
import layoutDashboard from '@tabler/icons/outline/layout-dashboard.svg?raw';
import lifebuoy from '@tabler/icons/outline/lifebuoy.svg?raw';
import listDetails from '@tabler/icons/outline/list-details.svg?raw';
import logout from '@tabler/icons/outline/logout.svg?raw';
import menu from '@tabler/icons/outline/menu-2.svg?raw';
import messages from '@tabler/icons/outline/messages.svg?raw';
import packageIcon from '@tabler/icons/outline/package.svg?raw';
import packageExport from '@tabler/icons/outline/package-export.svg?raw';
import plus from '@tabler/icons/outline/plus.svg?raw';
import receipt from '@tabler/icons/outline/receipt.svg?raw';
import refresh from '@tabler/icons/outline/refresh.svg?raw';
import refreshOff from '@tabler/icons/outline/refresh-off.svg?raw';
import roadSign from '@tabler/icons/outline/road-sign.svg?raw';
import route from '@tabler/icons/outline/route.svg?raw';
import scale from '@tabler/icons/outline/scale.svg?raw';
import semiTrailer from '@tabler/icons/outline/semi-trailer.svg?raw';
import share from '@tabler/icons/outline/share.svg?raw';
import shieldCheck from '@tabler/icons/outline/shield-check.svg?raw';
import steeringWheel from '@tabler/icons/outline/steering-wheel.svg?raw';
import tool from '@tabler/icons/outline/tool.svg?raw';
import trash from '@tabler/icons/outline/trash.svg?raw';
import truck from '@tabler/icons/outline/truck.svg?raw';
import truckDelivery from '@tabler/icons/outline/truck-delivery.svg?raw';
import userCircle from '@tabler/icons/outline/user-circle.svg?raw';
import { addIcons } from 'ionicons';

/** What `<ion-icon icon="…">` can show anywhere. A page adds icons that only it uses by itself. */
export const icons = {
  'refresh-off': refreshOff,
  refresh,
  logout,
  'current-location': currentLocation,
  'clipboard-text': clipboardText,
  armchair,
  bed,
  bell,
  briefcase,
  'chart-line': chartLine,
  check,
  'chevron-left': chevronLeft,
  'chevron-right': chevronRight,
  dots,
  'dots-vertical': dotsVertical,
  'layout-dashboard': layoutDashboard,
  lifebuoy,
  'list-details': listDetails,
  menu,
  messages,
  package: packageIcon,
  plus,
  share,
  'shield-check': shieldCheck,
  'steering-wheel': steeringWheel,
  truck,
  'user-circle': userCircle,
  warning,
  // The kinds of records, and what can be done with one
  alarm,
  bus,
  cash,
  'clipboard-check': clipboardCheck,
  clock,
  crane,
  'file-text': fileText,
  forklift,
  'gas-station': gasStation,
  help,
  'package-export': packageExport,
  receipt,
  'road-sign': roadSign,
  route,
  scale,
  'semi-trailer': semiTrailer,
  tool,
  trash,
  'truck-delivery': truckDelivery,
};

export function registerIcons(icons: Readonly<Record<string, string>>): void {
  addIcons(
    Object.fromEntries(Object.entries(icons).map(([name, svg]) => [name, `data:image/svg+xml;utf8,${svg}`])),
  );
}

registerIcons(icons);

/** An icon beside a text that says the same. `slot`: its place in a button or a row. */
export function iconNamed(name: string, slot = ''): HTMLElement {
  const element = document.createElement('ion-icon');
  element.ariaHidden = 'true';
  element.setAttribute('icon', name);
  element.slot = slot;
  return element;
}

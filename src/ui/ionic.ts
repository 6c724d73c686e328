import { initialize } from '@ionic/core/components';
import { defineCustomElement as app } from '@ionic/core/components/ion-app.js';
import { defineCustomElement as badge } from '@ionic/core/components/ion-badge.js';
import { defineCustomElement as button } from '@ionic/core/components/ion-button.js';
import { defineCustomElement as checkbox } from '@ionic/core/components/ion-checkbox.js';
import { defineCustomElement as content } from '@ionic/core/components/ion-content.js';
import { defineCustomElement as footer } from '@ionic/core/components/ion-footer.js';
import { defineCustomElement as header } from '@ionic/core/components/ion-header.js';
import { defineCustomElement as input } from '@ionic/core/components/ion-input.js';
import { defineCustomElement as item } from '@ionic/core/components/ion-item.js';
import { defineCustomElement as label } from '@ionic/core/components/ion-label.js';
import { defineCustomElement as list } from '@ionic/core/components/ion-list.js';
import { defineCustomElement as menu } from '@ionic/core/components/ion-menu.js';
import { defineCustomElement as spinner } from '@ionic/core/components/ion-spinner.js';
import { defineCustomElement as title } from '@ionic/core/components/ion-title.js';
import { defineCustomElement as toolbar } from '@ionic/core/components/ion-toolbar.js';

// This must stand before the first component is defined: elements in the page take it up at that moment.
// Ionic's own answer to the phone's back button would come on top of the app's. And it takes settings from the address of
// the page: a link must not make markup of what others have written.
initialize({ mode: 'ios', hardwareBackButton: false, innerHTMLTemplatesEnabled: false });

// biome-ignore format: one name a line would fill a page
const components = [
  app, badge, button, checkbox, content, footer, header, input,
  item, label, list, menu, spinner, title, toolbar,
];
// Each brings the components inside it along, `ion-icon` among them.
for (const define of components) define();

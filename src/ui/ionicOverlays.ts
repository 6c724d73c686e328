import { defineCustomElement as actionSheet } from '@ionic/core/components/ion-action-sheet.js';
import { defineCustomElement as alert } from '@ionic/core/components/ion-alert.js';
import { defineCustomElement as modal } from '@ionic/core/components/ion-modal.js';
import { defineCustomElement as popover } from '@ionic/core/components/ion-popover.js';
import { defineCustomElement as toast } from '@ionic/core/components/ion-toast.js';

// A fifth of the first page's script, and nothing of it can be seen there: they are loaded when the first one opens.
for (const define of [actionSheet, alert, modal, popover, toast]) define();

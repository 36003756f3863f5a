/**
 * Dialogs that the window itself holds. What has opened one may go while the user still works in it: a new task moves
 * the cards of a list to its next page.
 */
import { shallowReactive, type Component } from 'vue'

interface OpenDialog {
  key: number
  dialog: Component
  props: object
}

export const openDialogs = shallowReactive(new Set<OpenDialog>())
let lastKey = 0

/** The dialog is open from its beginning, and gone for good once it has closed. */
export const openDialog = <Dialog extends new (...args: any) => { $props: object }>(
  dialog: Dialog,
  props: InstanceType<Dialog>['$props'],
) => void openDialogs.add({ key: ++lastKey, dialog, props })

/**
 * A dialog that opens puts the caret into its field with `autofocus`, over what stands there. The kit focuses only the
 * dialog as a whole, and a menu that led to it would even take the focus back.
 */
export function focusField({ target }: FocusEvent) {
  const dialog = document.querySelector<HTMLElement>('.dialog-fade-enter-active .el-dialog')
  if (!dialog || (target !== dialog && dialog.contains(target as Node))) return
  const field = dialog.querySelector<HTMLInputElement>('[autofocus]')
  if (!field) return dialog.focus()
  field.focus()
  field.select()
}

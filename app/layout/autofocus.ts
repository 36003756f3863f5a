/** A dialog that opens puts the caret into its field with `autofocus`. The kit focuses only the dialog as a whole. */
export function focusField({ target, relatedTarget }: FocusEvent) {
  const dialog = target as HTMLElement
  if (!dialog.matches('.el-dialog') || dialog.contains(relatedTarget as Node | null)) return
  dialog.querySelector<HTMLElement>('[autofocus]')?.focus()
}

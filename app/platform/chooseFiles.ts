/**
 * The elements whose system dialogs are open. They stand in no document, so unless they are held here, the browser may drop
 * one while the user still looks for a file, and the choice arrives nowhere.
 */
const choosers = new Set<HTMLInputElement>()

/** Opens the system's dialog. Nothing happens when the user closes it. */
export function chooseFiles(
  options: Partial<Pick<HTMLInputElement, 'accept' | 'multiple'>>,
  onFiles: (files: File[]) => void,
): void {
  const input = Object.assign(document.createElement('input'), { type: 'file', ...options })
  choosers.add(input)
  input.addEventListener('cancel', () => choosers.delete(input))
  input.addEventListener('change', () => {
    choosers.delete(input)
    onFiles([...(input.files ?? [])])
  })
  input.click()
}

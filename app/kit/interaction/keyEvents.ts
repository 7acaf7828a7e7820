/**
 * Browsers report this key code for a key that the input method has consumed. One sends it just after the composition
 * has ended.
 */
const INPUT_METHOD_KEY_CODE = 229

interface KeyFacts {
  isComposing?: boolean
  keyCode?: number
  nativeEvent?: KeyFacts
}

/** A letter chooses among the options of a select, and a menu that is open comes before the list below it. */
const KEEPS_LETTERS = 'select, [role="menu"]'
const INPUTS_WITHOUT_TEXT = ['checkbox', 'radio', 'button', 'submit', 'color']

export function takesTypedText(target: EventTarget | null): boolean {
  if (target instanceof HTMLInputElement) return !INPUTS_WITHOUT_TEXT.includes(target.type)
  return target instanceof HTMLTextAreaElement || (target instanceof HTMLElement && target.isContentEditable)
}

export function hasCommandModifier(event: Pick<KeyboardEvent, 'altKey' | 'ctrlKey' | 'metaKey'>): boolean {
  return event.altKey || event.ctrlKey || event.metaKey
}

/**
 * Whether an input method is composing text. Enter and Escape then pick or drop a candidate, and must do nothing else.
 * React's events are accepted too.
 */
export function isComposingKeyEvent(event: KeyFacts): boolean {
  const { isComposing, keyCode } = event.nativeEvent ?? event
  return isComposing === true || keyCode === INPUT_METHOD_KEY_CODE
}

/**
 * For a list below its search field: whoever has clicked a row and types on wants the next search. Call it at a key's press,
 * and the browser writes the letter or digit into the field, in place of the former text.
 */
export function typeInField(
  event: KeyFacts & Pick<KeyboardEvent, 'key' | 'altKey' | 'ctrlKey' | 'metaKey' | 'target'>,
  field: HTMLInputElement | null,
): void {
  const { target } = event
  const isTyped = /^[\p{L}\p{N}]$/u.test(event.key) && !hasCommandModifier(event)
  if (!isTyped || takesTypedText(target) || (target instanceof Element && target.closest(KEEPS_LETTERS))) return
  field?.focus({ preventScroll: true })
  field?.select()
}

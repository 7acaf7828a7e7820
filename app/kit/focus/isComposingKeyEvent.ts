/** The key code of a key that the input method has taken. One browser sends it just after the composition has ended. */
const INPUT_METHOD_KEY_CODE = 229

interface KeyFacts {
  isComposing?: boolean
  keyCode?: number
  nativeEvent?: KeyFacts
}

/** Enter and Escape then pick or drop a candidate, and must do nothing else. Takes React's events too. */
export function isComposingKeyEvent(event: KeyFacts): boolean {
  const { isComposing, keyCode } = event.nativeEvent ?? event
  return isComposing === true || keyCode === INPUT_METHOD_KEY_CODE
}

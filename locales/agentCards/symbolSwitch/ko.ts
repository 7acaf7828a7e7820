/**
 * Korean button text for opening another symbol; {name} precedes the verb.
 */
export default {
  apply: '{name} 열기',
}

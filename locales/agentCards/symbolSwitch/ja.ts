/**
 * Japanese button text for opening another symbol; {name} precedes the verb.
 */
export default {
  apply: '{name}を開く',
}

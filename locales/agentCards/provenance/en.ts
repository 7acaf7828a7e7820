/**
 * English notes on where a question came from and a possible reversed meaning.
 */
export default {
  shortcut: 'From a suggested question',
  negation: 'Your question may ask for the opposite',
}

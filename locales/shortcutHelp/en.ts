/**
 * English texts for the shortcut list; {note} completes a sentence, so it needs a noun phrase.
 */
export default {
  title: 'Keyboard shortcuts',
  description: 'Every shortcut with its current keys.',
  all: 'All',
  or: 'or',
  webConflict: 'The browser uses these keys for {note}',
}

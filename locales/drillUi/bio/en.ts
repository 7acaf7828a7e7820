/**
 * English texts for the profile text; `{max}` is the limit in characters.
 */
export default {
  label: 'About you',
  count: '{n} of {max} characters',
  errLength: 'Use at most {max} characters.',
  errContact: 'It cannot contain contact details or links.',
  unsaved: 'A profile text that is not saved yet',
}

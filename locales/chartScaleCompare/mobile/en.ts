/**
 * English action text for adding an instrument.
 */
export default {
  add: 'Add an instrument',
}

/**
 * English notice that sends mobile users to a computer instead.
 */
export default {
  title: 'Open it on a computer',
}

/**
 * English guest initial, a single capital letter standing in for a name.
 */
export default {
  guestInitial: 'G',
}

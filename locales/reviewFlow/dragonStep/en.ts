/**
 * English Dragon-Tiger list texts; empty covers both no entries and a list not yet published.
 */
export default {
  empty: 'The list of this day is empty or not out yet',
  seats: 'Seats',
  institution: 'Institutions',
}

/**
 * Traditional Chinese Dragon-Tiger list texts; empty covers both no entries and a list not yet
 * published.
 */
export default {
  empty: '當日龍虎榜為空或尚未公布',
  seats: '席位',
  institution: '機構席位',
}

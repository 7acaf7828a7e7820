/**
 * Simplified Chinese Dragon-Tiger list texts; empty covers both no entries and a list not yet
 * published.
 */
export default {
  empty: '当日龙虎榜为空或尚未公布',
  seats: '席位',
  institution: '机构席位',
}

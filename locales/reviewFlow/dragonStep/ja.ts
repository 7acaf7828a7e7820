/**
 * Japanese Dragon-Tiger list texts; empty covers both no entries and a list not yet published.
 */
export default {
  empty: 'この日の龍虎榜は空か、まだ公表されていません',
  seats: '取引参加者',
  institution: '機関投資家',
}

export default {
  empty: 'この日の龍虎榜は空か、まだ公表されていません',
  seats: '売買席',
  institution: '機関投資家',
}

export default {
  historicalDate: '{date}のこの手順は表示できません',
  historicalBody: 'ここで編集できるのは最新の振り返りだけです。その日の市場、保有銘柄、売買プランは閲覧できます。',
  globalCutoff: 'データ',
  sourceStatus: 'データ元',
  pausedDomains: '非表示',
  pausedDomainList: 'セクター、ニュース、監視銘柄',
}

/**
 * Names the five review steps in Japanese; the label is the subject, the title what to look at in
 * it.
 */
export default {
  market: {
    label: '市場',
    title: '市場の概況',
  },
  sector: {
    label: 'セクター',
    title: '資金の流れ',
  },
  dragon: {
    label: '龍虎榜',
    title: '大口の動き',
  },
  news: {
    label: 'ニュース',
    title: '出来事',
  },
  stock: {
    label: '監視銘柄',
    title: '監視銘柄の絞り込み',
  },
}

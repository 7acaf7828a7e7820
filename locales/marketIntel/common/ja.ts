/**
 * Shared Japanese table wording; period entries add 年 themselves, so 2024 gives 2024年Q1.
 */
export default {
  loadFailed: '読み込めませんでした',
  reportPeriod: '期間',
  date: '日付',
  name: '名称',
  volume: '出来高',
  amount: '売買代金',
  buy: '買い',
  sell: '売り',
  ratio: '比率',
  change: '増減',
  periods: {
    q1: '{year}年Q1',
    half: '{year}年中間',
    q3: '{year}年Q3',
    full: '{year}年通期',
  },
}

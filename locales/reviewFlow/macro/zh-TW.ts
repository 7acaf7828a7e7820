export default {
  title: '宏觀',
  aria: '最新官方資料',
  gdpYoy: 'GDP 年增 {quarter}',
  cpiYoy: 'CPI 年增 {month}',
  cpiMom: 'CPI 月增',
}

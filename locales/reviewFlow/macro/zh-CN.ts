export default {
  title: '宏观',
  aria: '最新官方数据',
  gdpYoy: 'GDP 同比 {quarter}',
  cpiYoy: 'CPI 同比 {month}',
  cpiMom: 'CPI 环比',
}

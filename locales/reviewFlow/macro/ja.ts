export default {
  title: 'マクロ経済',
  aria: '最新の公式統計',
  gdpYoy: 'GDP前年比 {quarter}',
  cpiYoy: 'CPI前年比 {month}',
  cpiMom: 'CPI前月比',
}

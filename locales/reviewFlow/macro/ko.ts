export default {
  title: '거시 경제',
  aria: '최신 공식 통계',
  gdpYoy: 'GDP 전년 대비 {quarter}',
  cpiYoy: 'CPI 전년 대비 {month}',
  cpiMom: 'CPI 전월 대비',
}

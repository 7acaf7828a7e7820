export default {
  title: 'Economy',
  aria: 'Latest official figures',
  gdpYoy: 'GDP {quarter}, on the year',
  cpiYoy: 'CPI {month}, on the year',
  cpiMom: 'CPI, on the month',
}

export default {
  sentiment: 'Sentiment {score} · {label}',
  breadth: '{up} up · {down} down',
  limit: '{up} limit-up · {down} limit-down',
  north: 'Northbound {amount}',
  capital: 'Main force {flow}',
}

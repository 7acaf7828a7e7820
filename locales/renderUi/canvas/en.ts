export default { mainAria: 'Main candlestick chart' }

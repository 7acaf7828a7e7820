export default {
  rangeSwitched: 'Backtest range: {label}',
}

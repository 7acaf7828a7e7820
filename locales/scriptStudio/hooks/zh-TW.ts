export default {
  rangeSwitched: '回測區間已切換為「{label}」',
}

export default {
  rangeSwitched: '回测区间已切换为「{label}」',
}

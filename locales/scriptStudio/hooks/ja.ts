export default {
  rangeSwitched: 'バックテスト期間：{label}',
}

/**
 * Japanese tab names of the training hub; `tabsAria` labels the group.
 */
export default {
  tabsAria: 'トレーニング',
  mine: 'マイページ',
  board: 'ランキング',
}

export default {
  invalidSpec: 'スクリーニング条件を読み取れませんでした',
}

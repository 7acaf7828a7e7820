/**
 * Names trading styles in Japanese, with matching hints. {total} comes before {count} here, which
 * works because placeholders are matched by name.
 */
export default {
  aria: '取引スタイル',
  patient: 'じっくり',
  quick: '素早い',
  runs_profits: '利益を伸ばす',
  cuts_losses: '損切りが早い',
  builds_up: '分割で仕込む',
  full_size: '全力投入',
  hint: {
    patient: '{total}回中{count}回は長く保有',
    quick: '{total}回中{count}回はすぐ決済',
    runs_profits: '利益{total}回中{count}回はリスクより大きい',
    cuts_losses: '損失{total}回中{count}回は小さく抑制',
    builds_up: '{total}回中{count}回は分割で仕込み',
    full_size: '{total}回中{count}回は資金の大半を使用',
  },
}

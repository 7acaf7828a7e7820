/**
 * Japanese labels and hints for block roles; the sort hint also says lower ranks are dropped.
 */
export default {
  scope: {
    label: '対象銘柄',
    hint: 'どの銘柄から始めるか',
  },
  filter: {
    label: '絞り込み',
    hint: '条件を満たす銘柄だけを残します',
  },
  sort: {
    label: '並べ替え',
    hint: '順に並べ、上位だけを残します',
  },
  prompt: {
    label: '質問',
    hint: '知りたいことを自分の言葉で書きます',
  },
}

/**
 * Japanese vote tag wording; votes with 5, 1 and 2 reads 買い5 · 売り1 · 中立2.
 */
export default {
  showTags: 'シグナル一致タグ',
  daily: '日足のシグナル一致',
  incomplete: '一部のタグがありません',
  issuesTooltip: '日足が不足しているか、判定を読み込めなかった銘柄があります。',
  sortByLong: '買い判定順',
  sortTooltip: '買い判定の多い銘柄を上に表示',
  cancelSort: '並べ替えを解除',
  cancelSortTooltip: '元の並び順に戻す',
  votes: '買い{long} · 売り{short} · 中立{neutral}',
}

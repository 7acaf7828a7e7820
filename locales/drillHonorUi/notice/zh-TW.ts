/**
 * Words the Traditional Chinese award notice; join separates parts with ；.
 */
export default {
  view: '檢視',
  join: '{first}；{second}',
  several: '獲得 {count} 項新榮譽或獎勵',
  honor: '新榮譽：{name}',
  dialogTitle: '你的新榮譽',
  dialogHonors: '榮譽',
  dialogRewards: '獎勵',
  close: '關閉',
}

/**
 * Simplified Chinese area names; the account entry reads as a centre, 账号中心.
 */
export default {
  accountCenter: '账号中心',
  workspace: '工作区',
  training: '训练',
}

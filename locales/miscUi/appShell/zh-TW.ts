/**
 * Traditional Chinese area names, using 帳號 for account and 訓練 for training.
 */
export default {
  accountCenter: '帳號中心',
  workspace: '工作區',
  training: '訓練',
}

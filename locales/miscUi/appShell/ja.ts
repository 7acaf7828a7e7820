export default {
  accountCenter: 'アカウント',
  workspace: 'ワークスペース',
}

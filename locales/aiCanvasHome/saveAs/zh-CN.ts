export default {
  unsavable: '回答的这一部分无法保存',
  inProgress: '这个回答仍在生成，请稍后再保存',
  notFound: '找不到这个回答，可能已被删除',
  disabled: '目前无法保存为复盘流程',
  failed: '未能保存，请重试',
}

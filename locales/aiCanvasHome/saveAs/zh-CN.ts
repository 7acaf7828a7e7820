export default {
  unsavable: '回答的这一部分无法保存',
  inProgress: '回答仍在生成，完成后再保存',
  notFound: '这个回答已被删除',
  disabled: '目前无法把回答保存为画布',
  failed: '回答未能保存为画布。请稍后重试。',
}

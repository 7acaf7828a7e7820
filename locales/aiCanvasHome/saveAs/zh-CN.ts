export default {
  unsavable: '回答的这一部分无法保存',
}

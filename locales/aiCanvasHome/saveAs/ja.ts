export default {
  unsavable: '回答のこの部分は保存できません',
}

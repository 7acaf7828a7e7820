export default {
  unsavable: '回答的這一部分無法儲存',
}

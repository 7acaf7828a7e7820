export default {
  unsavable: '回答的這一部分無法儲存',
  inProgress: '這個回答仍在產生，請稍後再儲存',
  notFound: '找不到這個回答，可能已被刪除',
  disabled: '目前無法儲存為檢討流程',
  failed: '未能儲存，請重試',
}

export default {
  unsavable: '回答的這一部分無法儲存',
  inProgress: '回答仍在產生，完成後再儲存',
  notFound: '這個回答已被刪除',
  disabled: '目前無法將回答儲存為畫布',
  failed: '回答未能儲存為畫布。請稍後重試。',
}

export default {
  retry: '重試',
}

/**
 * Simplified Chinese feedback question; the refusal says "no rating for now".
 */
export default {
  prompt: '这个回答有帮助吗？',
  dismiss: '暂不评价',
}

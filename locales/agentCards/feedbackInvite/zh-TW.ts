/**
 * Traditional Chinese feedback question; the refusal says "no rating for now".
 */
export default {
  prompt: '這個回答有幫助嗎？',
  dismiss: '暫不評價',
}

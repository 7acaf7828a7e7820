/**
 * Japanese action texts; followUpLead ends in a full-width colon without a space.
 */
export default {
  alert: '{price}でアラート',
  followUp: 'さらに質問',
  followUpLead: '{name}について：',
}

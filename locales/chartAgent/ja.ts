/**
 * Japanese top-level Agent texts; backAdjusted matches the evidence label for hfq.
 */
export default {
  binding: '{symbol} {interval}',
  backAdjusted: '上場時基準で修正',
  title: 'エージェント',
  followUpsAria: '続けて質問',
}

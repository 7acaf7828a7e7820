/**
 * Formats Japanese period lines; one shots form serves every count.
 */
export default {
  season: '{season}、{tier}',
  quarter: '{year}年第{quarter}四半期',
  rank: '{label}、{rank}位',
  tier: '{label}、{tier}',
  shots: '{label}、{count}回',
}

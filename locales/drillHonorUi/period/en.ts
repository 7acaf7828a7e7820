/**
 * Formats English period lines; shots_one says "once" and drops {count}.
 */
export default {
  season: '{season}, {tier}',
  quarter: '{year} Q{quarter}',
  rank: '{label}, #{rank}',
  tier: '{label}, {tier}',
  shots: '{label}, {count} times',
  shots_one: '{label}, once',
}

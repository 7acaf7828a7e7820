const HAS_EXCHANGE = /[.:@]/

/**
 * The aliases without those that name an exchange, too, such as SSE.600519 and KQ.m@SHFE.rb. Else "ss" and "sz" would find
 * every share of an exchange.
 */
export function plainAliases(aliases: readonly string[] = []): string[] {
  return aliases.filter((alias) => !HAS_EXCHANGE.test(alias))
}

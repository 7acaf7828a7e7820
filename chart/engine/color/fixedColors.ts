/** The same in both editions, unlike the candles' colours. */
export const GREEN = '#089981'
export const RED = '#ee6570'

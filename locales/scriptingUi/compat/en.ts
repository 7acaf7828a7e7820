/**
 * Tells script writers in English which data sources or features cannot be used and, where there
 * is one, what to use instead. Function names such as request.security are code that users type,
 * so they stay untranslated; economic offers no substitute.
 */
export default {
  quandl: "External datasets are not available. Use the chart's own market data.",
  dividends: 'Dividend data is not available. Use adjusted prices instead.',
  splits: 'Split data is not available. Use adjusted prices instead.',
  earnings: 'Earnings releases are not available. Use request.financial instead.',
  economic: 'Economic data is not available in scripts.',
  seed: 'Custom data feeds are not available. Pass the values in as inputs.',
  currencyRate: 'Currency conversion is not available. Read the currency pair with request.security.',
  nonStandardBar: 'Scripts can request ordinary bars only. Change the chart type on the chart instead.',
  importNotFound: 'This library was not found. Check its path, or copy its functions into the script.',
}

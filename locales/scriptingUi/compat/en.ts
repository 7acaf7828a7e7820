export default {
  quandl: "External datasets aren't available. Use the chart's own market data.",
  dividends: "Dividend data isn't available. Use adjusted prices instead.",
  splits: "Split data isn't available. Use adjusted prices instead.",
  earnings: "Earnings releases aren't available. Use request.financial instead.",
  economic: "Economic data isn't available in scripts.",
  seed: "Custom data feeds aren't available. Pass the values in as inputs.",
  currencyRate: "Currency conversion isn't available. Read the currency pair with request.security.",
  nonStandardBar: 'Scripts can request ordinary bars only. Change the chart type on the chart instead.',
  importNotFound: "This library wasn't found. Check its path, or copy its functions into the script.",
  securityTimeframe: "This timeframe isn't supported. Use minutes from 1 to 1440, or D, W or M.",
}

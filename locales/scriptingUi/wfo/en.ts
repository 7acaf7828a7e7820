/**
 * Words the verdict on parameter values tested window by window on data outside the fitting
 * sample. The risk words are lower case because they suit the {risk} slot inside the summary
 * sentence. {first} follows a full stop, so it needs a complete sentence. Percent signs are in the
 * text: an {oosReturn} of 12.5 prints "12.5%". summaryFewTrades replaces profit figures with a
 * count of windows that traded.
 */
export default {
  recSharpeDecayHigh: 'Much of the Sharpe ratio is lost out of sample, a sign that the values only fit the past.',
  recSharpeDecayMedium: 'The Sharpe ratio is noticeably lower out of sample.',
  recConsistencyLow: 'The results do not hold from one window to the next.',
  recParamDrift: 'The best values change a lot between windows.',
  recEfficiencyLow:
    'Efficiency is low: little of the in-sample profit per bar remains out of sample, or there was none.',
  recFewOosTrades:
    'There are too few trades out of sample to judge. Each part starts without warm-up, so a long indicator may use up most of its bars.',
  recStable: 'The results held up out of sample. That is no promise for the future.',
  riskHigh: 'high',
  riskMedium: 'medium',
  riskLow: 'low',
  summaryFewTrades: '{traded} of {windows} windows made a trade out of sample, too few to judge the values by.',
  summary:
    '{profitable} of {windows} windows made a profit out of sample, with a total return of {oosReturn}%. Efficiency is {efficiency}, mean Sharpe decay {sharpeDecay}%, consistency {consistency} and stability {stability}. Risk of overfitting: {risk}. {first}',
}

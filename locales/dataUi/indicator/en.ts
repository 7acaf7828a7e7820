/**
 * Explains technical indicators in English, keyed by indicator code. Each entry pairs brief, which
 * says what is measured, with usage, which says how to read it or where it misleads. The texts
 * hold no placeholders: periods, shifts and thresholds are written out, so a changed calculation
 * or default needs its wording changed here too. WEEKHIGHLOW, for example, speaks of 252 bars, and
 * VEGAS names EMA 144/169 and 576/676. Several entries lean on another's meaning, as SLOWKD does
 * on KDJ and PPO on MACD, so related texts are best edited together. Keys are case-sensitive,
 * underscores included, as in QQE_MOD.
 */
export default {
  MA: {
    brief: 'Mean closing price over several periods at once',
    usage: 'Short lines stacked above long ones mark an uptrend; tangled lines mark a range.',
  },
  EMA: {
    brief: 'Weights recent closes more, so it turns before a plain average',
    usage: 'Read the slope and the order of the lines. In a range they cross often.',
  },
  SMA: {
    brief: 'One equal-weight mean of closes, lagging by half its period',
    usage: 'Price above a rising line means the period has been strong.',
  },
  WMA: {
    brief: 'Weights rise evenly from the oldest close to the newest',
    usage: 'It hugs price more than a simple average, so its slope changes sooner.',
  },
  HMA: {
    brief: 'Cancels lag with two weighted averages, then smooths the result',
    usage: 'Read its turns rather than crossings. It can overshoot after sharp moves.',
  },
  VWMA: {
    brief: 'Closes of busy bars count more than those of quiet ones',
    usage: 'Above the simple average, it shows that volume traded at the higher prices.',
  },
  SAR: {
    brief: 'A trailing level that speeds up with every new extreme',
    usage: 'Dots below price mark a rise. They flip sides when price touches them.',
  },
  SUPERTREND: {
    brief: 'A line some ATRs from the median price that only moves with the trend',
    usage: 'A close beyond it switches sides. A larger multiplier means fewer flips.',
  },
  ICHIMOKU: {
    brief: 'Range midpoints of three periods, with a cloud shifted ahead',
    usage: 'Price above the cloud is strong, below it weak, and inside it undecided.',
  },
  ALLIGATOR: {
    brief: 'Three smoothed median-price averages, shifted 8, 5 and 3 bars',
    usage: 'Entwined lines mean rest; lines that fan out in order mean a trend.',
  },
  AROON: {
    brief: 'How recently the highest high and lowest low occurred, 0 to 100',
    usage: 'Up above 70 with Down below 30 means new highs keep coming.',
  },
  DMI: {
    brief: 'The upward and downward shares of the true range',
    usage: 'The higher of +DI and −DI gives the direction; a rising ADX, growing strength.',
  },
  MACD: {
    brief: 'The gap between a fast and a slow EMA, against its own average',
    usage: 'DIF crossing DEA marks a shift in momentum; shrinking bars, a fading one.',
  },
  RSI: {
    brief: 'Average gains as a share of all movement, 0 to 100',
    usage: 'Above 70 is overbought, below 30 oversold. Strong trends can stay there.',
  },
  KDJ: {
    brief: 'Where the close sits in its range; J magnifies the gap of K and D',
    usage: 'Above 80 is overbought, below 20 oversold. J can leave the 0 to 100 range.',
  },
  SLOWKD: {
    brief: 'KDJ with its K line smoothed once more, and without J',
    usage: "Crossings are fewer and later than KDJ's. The zones begin at 80 and 20.",
  },
  STOCHRSI: {
    brief: 'Where the RSI stands within its own recent range',
    usage: 'It reaches 80 and 20 far sooner than RSI, and shows extremes of momentum, not price.',
  },
  CCI: {
    brief: "The typical price's distance from its mean, in mean deviations",
    usage: 'Beyond ±100, price has left its usual range. The scale has no bounds.',
  },
  WILLR: {
    brief: 'How far the close lies below the recent high, 0 to −100',
    usage: 'Above −20 is near the top of the range, below −80 near its bottom.',
  },
  ROC: {
    brief: 'The percent move of the close since N bars ago',
    usage: 'Above zero price has risen; a drift back to zero means it is slowing.',
  },
  MOM: {
    brief: 'The close minus the close N bars ago, in price units',
    usage: 'The sign gives direction. Its size depends on price, so instruments do not compare.',
  },
  BIAS: {
    brief: 'How many percent the close lies from its simple average',
    usage: "Compare it with the instrument's past extremes to see how stretched price is.",
  },
  ULTOSC: {
    brief: 'Buying pressure against true range over three periods, weighted 4:2:1',
    usage: 'The zones begin at 70 and 30. It is mostly read for divergence from price.',
  },
  TRIX: {
    brief: 'The one-bar rate of change of a triple-smoothed close',
    usage: 'Short swings are filtered out, so a zero crossing is a change of the wider trend.',
  },
  VWAP: {
    brief: 'The typical price weighted by volume since the session opened',
    usage: "Above it, the session's average buyer is in profit. Daily bars accumulate from the first bar.",
  },
  OBV: {
    brief: "Adds a bar's volume on an up close and subtracts it on a down close",
    usage: 'Only its direction matters. A price high that it does not match is a divergence.',
  },
  MFI: {
    brief: 'The share of turnover that traded on rising bars',
    usage: 'An RSI with volume: above 80 is overbought, below 20 oversold.',
  },
  CMF: {
    brief: 'Where bars close within their range, averaged by volume',
    usage: 'Staying above zero means heavy bars close near their highs. Gaps are ignored.',
  },
  AD: {
    brief: 'A running total of volume, signed by where each bar closes',
    usage: 'A rise while price is flat means bars keep closing near their highs.',
  },
  CHAIKIN: {
    brief: 'A fast minus a slow EMA of the accumulation/distribution line',
    usage: 'Above zero accumulation is speeding up; below zero, distribution.',
  },
  BOLL: {
    brief: 'Bands some standard deviations around an average, widening with volatility',
    usage: 'Narrow bands mean a quiet market. Riding a band shows strength, not necessarily a turn.',
  },
  KELTNER: {
    brief: 'An EMA with bands some ATRs away',
    usage: 'Steadier than Bollinger Bands. A close outside exceeds the usual range.',
  },
  ZIGZAG: {
    brief: 'Joins the highs and lows between reversals of a set percent',
    usage: 'It shows past swings. The last leg is redrawn as new bars arrive.',
  },
  DONCHIAN: {
    brief: 'The highest high and lowest low of N bars, and their middle',
    usage: 'A rising upper line is a new N-bar high; flat lines mark a range.',
  },
  ENVELOPE: {
    brief: 'Two lines a fixed percent above and below a simple average',
    usage: 'The width ignores volatility, so a touch always means the same stretch.',
  },
  ATR: {
    brief: 'How far a bar usually moves, gaps included',
    usage: 'It measures size, not direction, in the units of price.',
  },
  BBW: {
    brief: 'The distance between the bands as a percent of their middle',
    usage: 'A long-time low is a squeeze. It says nothing about the next direction.',
  },
  BBP: {
    brief: "The close's place in the bands: 0 at the lower, 1 at the upper",
    usage: 'Above 1 or below 0 is a close outside the bands; 0.5 is the middle.',
  },
  ELDERFORCE: {
    brief: 'Price change times volume, smoothed by an EMA',
    usage: 'The sign shows who prevails; spikes are large moves on large volume.',
  },
  VEGAS: {
    brief: 'Tunnels of EMA 144/169 and 576/676, with EMA 12 as a filter',
    usage: 'Direction is clearer when price and filter are on one side. The long tunnel needs many bars.',
  },
  ALMA: {
    brief: 'Bell-shaped weights whose peak can move toward the newest bar',
    usage: 'An offset near 1 reacts faster; a lower one is smoother.',
  },
  KAMA: {
    brief: 'Speeds up when price moves straight and slows when it churns',
    usage: 'A flat line means noise dominates; a new slope, that direction has emerged.',
  },
  T3: {
    brief: 'A blend of six chained EMAs, smooth with little lag',
    usage: 'Read its slope. A larger factor reacts sooner and overshoots more.',
  },
  LINEARREG: {
    brief: 'The end of a rolling best-fit line, with bands from its residuals',
    usage: 'A move outside departs from the trend itself, not just from the mean.',
  },
  STARC: {
    brief: 'A simple average with bands some ATRs away',
    usage: 'Near a band, the short-term move has used up its usual range.',
  },
  COPPOCK: {
    brief: 'A weighted average of two summed rates of change',
    usage: 'Made for monthly bars: an upturn below zero shows a long decline easing.',
  },
  CMO: {
    brief: 'The net move as a percent of all the distance traveled',
    usage: 'Beyond ±50 the move is one-sided; near zero price is churning.',
  },
  DPO: {
    brief: 'The close minus the average as it stood half a period ago',
    usage: 'The spacing of its peaks estimates the length of short cycles.',
  },
  MASSINDEX: {
    brief: 'Sums how much the high-low range has swollen against its average',
    usage: 'At period 25, a rise past 27 and a fall below 26.5 is a reversal bulge, without direction.',
  },
  VORTEX: {
    brief: 'Distances from each low to the next high and back, over true range',
    usage: 'VI+ on top favors the upside; the wider the gap, the stronger the trend.',
  },
  KST: {
    brief: 'Four smoothed rates of change, the slower ones weighing more',
    usage: 'A signal-line crossing is a turn in momentum; zero divides the wider trend.',
  },
  FISHER: {
    brief: "Reshapes price's place in its range so that extremes stand out",
    usage: 'The trigger is the same line one bar later, so a crossing is a turn.',
  },
  CHOPPINESS: {
    brief: 'The sum of bar ranges against the range of the whole window',
    usage: 'Above 61.8 the market is sideways; below 38.2 it trends, either way.',
  },
  SQUEEZE: {
    brief: 'Whether Bollinger Bands lie inside Keltner Channels, with momentum bars',
    usage: 'Colored dots mark a squeeze and gray ones its release. The bars give direction.',
  },
  CONNORSRSI: {
    brief: 'The mean of a short RSI, a streak RSI and the rank of the last move',
    usage: 'It moves fast, so overbought and oversold begin at 90 and 10.',
  },
  TSI: {
    brief: 'Twice-smoothed price change as a percent of its absolute size',
    usage: 'Zero divides rising from falling; signal crossings show shifts in momentum.',
  },
  RVI: {
    brief: 'Candle bodies against their ranges, with direction',
    usage: 'Above zero bars tend to close over their open. Signal crossings mark a change.',
  },
  AO: {
    brief: 'A fast minus a slow simple average of the median price',
    usage: "Zero gives direction; a bar's color tells whether it rose from the one before.",
  },
  KLINGER: {
    brief: 'A fast minus a slow EMA of volume signed by trend and range',
    usage: 'Signal crossings show volume changing sides. It is also read for divergence.',
  },
  NORMDIST: {
    brief: "The close's z-score, judged against a bell curve",
    usage: 'A bell curve puts about 5% beyond ±2; real markets go there more often.',
  },
  BULLBEAR: {
    brief: 'How far the high and the low lie from an EMA',
    usage: 'With both bars on one side of zero, the whole candle is on that side of the average.',
  },
  WADDAH: {
    brief: 'The change of MACD against Bollinger width and an ATR dead zone',
    usage: 'A bar above both lines is momentum beyond the usual noise.',
  },
  QQE: {
    brief: 'A smoothed RSI with a stop that trails it by its own volatility',
    usage: 'Crossing the trailing line turns momentum; 50 divides strong from weak.',
  },
  QQE_MOD: {
    brief: 'Two QQEs centered on zero, one filtered by Bollinger Bands',
    usage: 'Bars take color when both agree; gray means that only one passes its threshold.',
  },
  SCHAFF: {
    brief: 'MACD run twice through a stochastic, 0 to 100',
    usage: 'Rising past 25 or falling past 75 marks a turn. It often rests at the ends.',
  },
  WAVETREND: {
    brief: "The typical price's distance from its EMA, normalized and smoothed",
    usage: 'A crossing inside either zone shows extreme momentum fading.',
  },
  HURST: {
    brief: 'Estimates from the rescaled range whether moves persist',
    usage: 'Above 0.5 moves tended to continue, below it to revert. Short windows are noisy.',
  },
  MAC: {
    brief: 'A simple average with parallels a fixed percent away',
    usage: 'The middle gives direction; the edges mark a fixed stretch from it.',
  },
  GMMA: {
    brief: 'Six short EMAs for traders and six long ones for investors',
    usage: 'A spread-out long group is a firm trend; mingled groups show disagreement.',
  },
  STDERRBANDS: {
    brief: 'A regression line with bands from its standard error',
    usage: 'Narrow bands mean an orderly trend; widening ones, that it is fraying.',
  },
  ACC: {
    brief: 'The awesome oscillator minus its own average',
    usage: 'It usually turns before AO. Zero separates speeding up from slowing down.',
  },
  SMIERGODIC: {
    brief: 'A true strength index on shorter periods, with a signal line',
    usage: 'It crosses more often than TSI. Zero divides rising from falling.',
  },
  BOP: {
    brief: 'The average share of the range that the body takes, −1 to 1',
    usage: 'Above zero, buyers carried price from open to close. Volume plays no part.',
  },
  VOLOSC: {
    brief: 'The percent gap between a fast and a slow EMA of volume',
    usage: 'Above zero activity is growing, below it drying up, whichever way price goes.',
  },
  NETVOL: {
    brief: "Each bar's volume, positive if it closed at or above its open",
    usage: 'The whole bar counts for one side, so this is not true order flow.',
  },
  PVT: {
    brief: 'A running total of volume times the percent change',
    usage: 'It reads like OBV, but small moves count for little.',
  },
  HISTVOL: {
    brief: 'The deviation of log returns, annualized at 252 bars a year',
    usage: 'Higher means wilder. Only on daily bars is it a true yearly figure.',
  },
  CHAIKINVOL: {
    brief: 'The percent change of the average high-low range',
    usage: 'Above zero bars are growing longer, below it shorter. Gaps are ignored.',
  },
  RELVOLIDX: {
    brief: 'The share of volatility that came on rising bars',
    usage: 'Above 50, volatility is mostly to the upside. It is often used to confirm others.',
  },
  EOM: {
    brief: 'How far the median price moved for the volume it took',
    usage: 'Large positive values are rises on little volume; near zero, price moves hard.',
  },
  EMV: {
    brief: 'Ease of movement scaled by average volume and range, with its average',
    usage: 'Above zero rises come easily. Values compare across instruments.',
  },
  ASI: {
    brief: "A running score of each bar's four prices against the bar before",
    usage: 'When it breaks a prior high or low along with price, it confirms the break.',
  },
  CHOPZONE: {
    brief: 'The angle of an EMA, scaled by the recent range',
    usage: 'Near zero the market is choppy; the larger the angle, the steeper the trend.',
  },
  TRENDSTRENGTH: {
    brief: 'The percent of recent bars that closed above their open',
    usage: 'Above 70 or below 30 is one-sided. The size of the bars is ignored.',
  },
  ADX: {
    brief: 'How unequal upward and downward movement are',
    usage: 'Above 25 usually counts as a trend. It rises in falling markets too.',
  },
  LINREGSLOPE: {
    brief: 'The price gained or lost per bar along a best-fit line',
    usage: 'The sign gives direction; a move toward zero is a flattening trend.',
  },
  STDDEV: {
    brief: 'How widely closes scatter around their mean, in price units',
    usage: 'Both steady trends and wild swings make it rise.',
  },
  RAINBOW: {
    brief: 'A ribbon of EMAs at multiples of one base period',
    usage: "A wide ribbon is a trend; how far price enters it shows a pullback's depth.",
  },
  NADARAYA: {
    brief: 'A Gaussian smoothing over bars on both sides, with ATR bands',
    usage: 'Past values use later bars, so recent ones are redrawn and history looks too good.',
  },
  MESA: {
    brief: 'Two averages whose speed follows the phase of the price cycle',
    usage: 'MAMA above FAMA marks a rise. The two cross rarely.',
  },
  AVWAP: {
    brief: 'The volume-weighted price since the heaviest recent bar',
    usage: 'It is the average cost of those who traded since. The anchor can move with new bars.',
  },
  OPENRANGE: {
    brief: "The high and low of each session's first minutes",
    usage: "For intraday bars. Leaving the range shows the day's first direction.",
  },
  GATOR: {
    brief: "The two gaps between the Alligator's lines, above and below zero",
    usage: 'Both sides growing is a trend unfolding; both shrinking, a pause.',
  },
  ADR: {
    brief: 'The mean high-low range of a bar, without gaps',
    usage: 'On daily bars, it shows how much of a usual day has been covered.',
  },
  POCKETVOL: {
    brief: 'Marks up bars whose volume beats every recent down bar',
    usage: 'Colors tell pocket pivots, heavy rises, heavy falls and dried-up volume from the rest.',
  },
  CVD: {
    brief: 'Buying minus selling, estimated from where each bar closes',
    usage: 'It is an estimate from bars, not from trades. Compare its swings with price.',
  },
  TPO: {
    brief: 'The price visited by most bars, and the value area around it',
    usage: 'Between VAH and VAL price was accepted. It counts time, not volume.',
  },
  RENKO_IND: {
    brief: 'The level of the newest Renko brick, as a stepped line',
    usage: 'It moves a full brick at a time and needs two to reverse, so small swings vanish.',
  },
  RS: {
    brief: 'The close in percent above its own long average; no benchmark',
    usage: 'Positive and above the signal line, it is gaining on its own history.',
  },
  CORR: {
    brief: 'How returns correlate with their own values some bars earlier',
    usage: 'Positive means moves followed through, negative that they alternated. No other instrument enters.',
  },
  BETA: {
    brief: 'Short-term against long-term volatility; not a market beta',
    usage: 'Above 1 the instrument is wilder than usual, below 1 calmer.',
  },
  CHIPDIST: {
    brief: "Estimates holders' costs from volume that fades with time",
    usage: 'Above the average cost, most estimated holdings are in profit. It is a model, not holdings data.',
  },
  AUTOFIB: {
    brief: 'Fibonacci levels between the high and low of the last N bars',
    usage: '0% lies at the earlier extreme. The levels move when the extremes change.',
  },
  VPVR: {
    brief: 'The busiest price of the last N bars, and the area with 70% of volume',
    usage: 'POC is where most volume traded. The window is fixed and ignores the zoom.',
  },
  UTBOT: {
    brief: 'A line that trails the close by some ATRs',
    usage: 'A close through it reverses the side. Smaller values reverse more often.',
  },
  DIVERGENCE: {
    brief: 'Marks new price extremes that the RSI does not confirm',
    usage: 'A mark appears only after the confirming bars, later than where it stands.',
  },
  MKTBREADTH: {
    brief: "Breadth formulas on this instrument's up and down bars, not on the market",
    usage: 'The mode picks the advance-decline line, McClellan or TRIN, all for this instrument alone.',
  },
  SMI: {
    brief: 'The close against the middle of its range, smoothed twice',
    usage: 'Zero is the middle of the range; beyond ±40 usually counts as extreme.',
  },
  PMO: {
    brief: 'The one-bar percent change, smoothed twice and scaled by ten',
    usage: 'It reads like MACD, but in percent, so instruments compare.',
  },
  WOODIES_CCI: {
    brief: 'A slow CCI for the trend and a fast one for timing',
    usage: 'The slow line holding one side of zero is a trend; the fast one turns first.',
  },
  VOLSTOP: {
    brief: "A line some ATRs behind the trend's best close",
    usage: 'It only moves with the trend, and flips when a close passes it.',
  },
  TWAP: {
    brief: 'An average price in which every bar counts the same, whatever its volume',
    usage: 'Its gap to VWAP shows whether volume favored higher or lower prices.',
  },
  ULCER: {
    brief: 'The root mean square of drawdowns from the recent highest close',
    usage: 'It counts only the downside: deeper and longer drawdowns raise it.',
  },
  RCI: {
    brief: 'How well the order of prices matches the order of time, −100 to 100',
    usage: 'Beyond ±80 price has moved one way almost every bar, by whatever amount.',
  },
  NVI_PVI: {
    brief: 'Returns compounded apart for bars of falling and of rising volume',
    usage: 'Both start at 1000. Their gap shows whether gains came on quiet or busy bars.',
  },
  RELVOL_TIME: {
    brief: 'Volume against the average for the same time on earlier days',
    usage: '1 is normal. The usual rush at the open and close is factored out.',
  },
  PSY: {
    brief: 'The percent of recent bars that closed higher than the one before',
    usage: 'Above 75 sentiment is hot, below 25 cold. The size of moves is ignored.',
  },
  ZSCORE: {
    brief: 'How many standard deviations the close lies from its mean',
    usage: '±2 matches the default Bollinger Bands, and instruments compare.',
  },
  BBI: {
    brief: 'The mean of four simple averages of different periods',
    usage: 'One line sums up short and long views; closes above it favor the bulls.',
  },
  HEIKIN_ASHI: {
    brief: 'Candles redrawn from averaged prices, hiding one-bar reversals',
    usage: 'A run of one color is a continuing trend. These prices never traded.',
  },
  HALFTREND: {
    brief: 'A stepped line that trails recent extremes, inside an ATR channel',
    usage: 'It changes color when a recent high or low breaks; flat stretches are pauses.',
  },
  RANGEFILTER: {
    brief: 'A level that stays put until the close outruns its usual range',
    usage: 'Flat means the moves are noise; repeated steps one way are a trend.',
  },
  DMA: {
    brief: 'A short minus a long simple average, with its own average',
    usage: 'DMA crossing AMA shows the gap turning; at zero the two averages meet.',
  },
  CR: {
    brief: 'The push above the previous typical price against the push below it',
    usage: '100 is balance; the higher the value, the stronger the upward push.',
  },
  ARBR: {
    brief: 'Upward against downward push, from the open (AR) and the prior close (BR)',
    usage: '100 is balance. BR includes gaps, so its lead over AR shows overnight mood.',
  },
  VR: {
    brief: 'The volume of rising bars against that of falling bars',
    usage: '100 is balance; below 70 is subdued and above 250 heated.',
  },
  AROON_OSC: {
    brief: 'Aroon Up minus Aroon Down, −100 to 100',
    usage: "Above zero, the period's high is more recent than its low.",
  },
  SROC: {
    brief: 'The rate of change of an EMA instead of the close',
    usage: 'Calmer than ROC, with fewer and later zero crossings.',
  },
  NINE_TURN: {
    brief: 'Counts closes in a row above or below the close four bars earlier',
    usage: 'A 9 marks a long one-sided run. Any break restarts the count.',
  },
  WEIS_WAVE: {
    brief: 'Volume added up within each price swing',
    usage: 'Compare neighboring waves. The last one can change until its turn is confirmed.',
  },
  EFFORT_RESULT: {
    brief: 'Classes each bar by its relative volume against its range',
    usage: 'Heavy volume in a narrow bar met opposition; in a wide bar it carried through.',
  },
  VOL: {
    brief: 'How much traded in each bar, colored by its direction',
    usage: 'Against its average, it shows how much participation a move had.',
  },
  DEMA: {
    brief: 'Twice an EMA minus its own EMA, which removes some lag',
    usage: 'It turns before an EMA, and whipsaws more in a range.',
  },
  TEMA: {
    brief: 'Combines three layers of EMA to remove still more lag',
    usage: 'It stays close to price and can overshoot after sharp moves.',
  },
  PPO: {
    brief: 'MACD as a percent of its slow average',
    usage: 'It reads like MACD, but compares across price levels.',
  },
  MCGINLEY: {
    brief: 'An average that adjusts its speed to its distance from price',
    usage: 'It follows falls faster than rises.',
  },
  CHANDELIER: {
    brief: 'Lines some ATRs below the recent high and above the recent low',
    usage: 'A close past one is a retreat beyond normal volatility.',
  },
  SMMA: {
    brief: 'Takes in only 1/N of each new close',
    usage: 'It is about as slow as an EMA of twice the period.',
  },
  LSMA: {
    brief: 'The end point of a line fitted to the last closes',
    usage: 'It has almost no lag in a steady trend, and overshoots at turns.',
  },
  HAMMING: {
    brief: 'Weights the middle of its window most',
    usage: 'It is very smooth and lags by half its period.',
  },
  CHANDEKROLL: {
    brief: 'The extremes of ATR-based stops over a second period',
    usage: 'Price above both lines is rising; below both, falling.',
  },
  WEEKHIGHLOW: {
    brief: 'The highest and lowest price of the last 252 bars',
    usage: 'Only on daily bars does that span a year.',
  },
  STOCH: {
    brief: 'Where the close sits in its recent range, smoothed by simple averages',
    usage: 'Above 80 is near the top of the range, below 20 near its bottom.',
  },
  MACDV: {
    brief: 'MACD as a percent of the average true range',
    usage: 'Values compare across markets and years; beyond ±150 usually counts as extreme.',
  },
  FRACTAL: {
    brief: 'Highs and lows that exceed their neighbors on both sides',
    usage: 'A mark appears only after the bars to its right have formed.',
  },
  PIVOT: {
    brief: 'A pivot with three supports and resistances from the previous bar',
    usage: 'Price above the pivot is firm. The levels renew with every bar.',
  },
}

/**
 * Holds the English texts for choosing, adding, pinning and deleting timeframes. In `short`,
 * letter case carries meaning: a count of 1 in `{count}m` gives 1m, a minute, while 1M is a month.
 */
export default {
  "title": "Timeframes",
  "custom": "Custom timeframe",
  "count": "Number",
  "unit": "Unit",
  "add": "Add",
  "countError": "Enter a whole number from 1 to {max}.",
  "deleteAria": "Delete {label}",
  "deleteTitle": "Delete timeframe",
  "deleteMessage": "Charts that show {label} return to daily bars.",
  "pinLimitToast": "Up to {limit} timeframes can be pinned",
  "pinnedTip": "Pin to the toolbar",
  "unpinned": "Unpin",
  "unavailable": "Unavailable",
  "unsupportedTip": "{label} is not available for this instrument",
  "short": {
    "minutes": "{count}m",
    "hours": "{count}h",
    "1d": "1D",
    "1w": "1W",
    "1mo": "1M",
    "1q": "3M",
    "1y": "1Y"
  }
}

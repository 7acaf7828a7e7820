export default {
  crossData: 'Other symbols: {loaded} of {total} loaded{tfHint}.{failed}{truncated}',
  crossDataTfHint: ' ({tfHint})',
  crossDataFailed: ' No bars for {failed}.',
  crossDataTruncated: ' History cut short for {truncated}.',
  crossPrefetchSkipped: 'Other symbols were not loaded: {msg}',
}

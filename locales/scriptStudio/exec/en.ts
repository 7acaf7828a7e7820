export default {
  crossData: 'Other instruments: {loaded} of {total} loaded{tfHint}.{failed}{truncated}',
  crossDataTfHint: ' ({tfHint})',
  crossDataFailed: ' No bars for {failed}.',
  crossDataTruncated: ' History cut short for {truncated}.',
  crossPrefetchSkipped: 'Other instruments were not loaded: {msg}',
}

/**
 * English texts asking consent before questions go to a language model. `body` lists what is sent;
 * the upper-case key under `document` identifies a document and must not be translated.
 */
export default {
  title: 'Let the Agent send your questions?',
  body: 'A language model on another machine writes the answers. It receives your questions, the chart they are about and the data read for the answer.',
  version: 'Version {version}',
  document: {
    AI_DATA_PROCESSING: 'Data processing by the language model',
  },
  later: 'Not now',
  accept: 'Accept',
  failed: 'Your consent could not be saved. Try again later.',
}

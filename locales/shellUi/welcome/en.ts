/**
 * English welcome texts, with a label for choosing the interface language.
 */
export default {
  title: 'Welcome to Kestrune',
  description: 'A workspace to watch, analyze and review markets.',
  language: 'Interface language',
}

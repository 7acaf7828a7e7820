/**
 * Describes each colour theme in English, under its theme id.
 */
export default {
  'classic-dark': 'Black with strong contrast',
  'classic-light': 'White for bright rooms',
  'eye-dark': 'Softer contrast for long evenings',
  'eye-light': 'The tone of paper for long days',
}

/**
 * English texts for an optional questionnaire of three questions. In each nested block, label is
 * the question and the sibling keys are its answers. The overseas answer is wider than its key,
 * covering stocks other than A-shares. Choosing "Elsewhere" has its own follow-up prompt.
 */
export default {
  title: 'Three short questions',
  subtitle: 'Every question is optional. Your answers stay on this machine.',
  experience: {
    label: 'How long have you been trading?',
    beginner: 'Under a year',
    intermediate: '1 to 5 years',
    veteran: 'Over 5 years',
  },
  market: {
    label: 'Which market do you follow most?',
    aShares: 'A-shares',
    overseas: 'Other stocks',
    futures: 'Futures and forex',
    crypto: 'Crypto',
  },
  referralSource: {
    label: 'Where did you hear of Kestrune?',
    friend: 'A friend',
    search: 'Search',
    social: 'Social media',
    other: 'Elsewhere',
  },
  referralOtherPlaceholder: 'Where was that?',
  skip: 'Skip',
  submit: 'Save answers',
  submitting: 'Saving…',
  submitFailed: 'The answers could not be saved',
}

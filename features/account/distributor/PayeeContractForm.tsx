/*
 * Takes a payee through the contract that payouts need: entering details, signing, and asking how
 * it stands. The `STATES` table decides by the contract's status which note, form and buttons
 * appear. The contract itself belongs to the parent: a submit or a refresh hands the service's
 * answer to `onChange`, and the new status comes back as a prop. `ContractFields` holds what is
 * typed and passes a request on only once `findProblem` has nothing to object to.
 */
import { useState, type SubmitEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { isPhoneNumber } from '#packages/core/accounts/accountFields.ts'
import type { PayeeContract, PayeeContractRequest, PayoutAccount } from '#packages/core/wire/distributor.ts'
import { openExternalUrl } from '#services/links/openLinks.ts'
import { distributorApi } from './distributorApi.ts'
import { describePayoutAccount } from './payoutTexts.ts'

/**
 * Seventeen digits and then a digit or a capital X. Only the form is checked, not whether the last
 * character fits the others. A small x passes because `submit` raises the case first.
 */
const ID_CARD = /^\d{17}[\dX]$/
const ID_CARD_LENGTH = 18
const PHONE_LENGTH = 11

/** What each state of the contract offers, and the note that explains it. */
const STATES: Record<PayeeContract['status'] | 'none', { noteKey?: string; submitKey?: string; canRefresh?: boolean }> =
  {
    none: { submitKey: 'configUi.distributor.contractSubmit' },
    pending: { noteKey: 'configUi.distributor.contractPendingHint', canRefresh: true },
    signing: { noteKey: 'configUi.distributor.contractSigningHint', canRefresh: true },
    signed: { noteKey: 'configUi.distributor.contractSignedInfo' },
    failed: { submitKey: 'configUi.distributor.contractResubmit', canRefresh: true },
    terminated: {
      noteKey: 'configUi.distributor.contractTerminated',
      submitKey: 'configUi.distributor.contractResubmit',
    },
  }

interface PayeeContractFormProps {
  /**
   * Null until there is a contract, which selects the `none` state.
   */
  contract: PayeeContract | null
  accounts: PayoutAccount[]
  onChange: (contract: PayeeContract) => void
  /**
   * Called after a refresh that finds the contract signed, and after `onChange`. The parent
   * reloads all the payouts on it.
   */
  onSigned: () => void
  onAddAccount: () => void
}

export function PayeeContractForm({ contract, accounts, onChange, onSigned, onAddAccount }: PayeeContractFormProps) {
  const { t } = useI18n()
  const { run, isRunning, error } = useAction()
  // Submitting and refreshing share one action, so `isRunning` alone cannot tell them apart. This
  // remembers which was started last, so that only the matching button changes its text, while
  // both are disabled.
  const [request, setRequest] = useState<'submit' | 'refresh'>()
  const isSubmitting = isRunning && request === 'submit'
  const isRefreshing = isRunning && request === 'refresh'
  const status = contract?.status ?? 'none'
  const { noteKey, submitKey, canRefresh } = STATES[status]
  // Every type but `alipay` counts as a bank account. If none is left, a form that could be
  // submitted gives way to a hint and a button for adding an account.
  const banks = accounts.filter(({ accountType }) => accountType !== 'alipay')
  // Without a contract the second part is null and is filtered out, so that no separator trails
  // the title.
  const title = [
    t('configUi.distributor.contractTitle'),
    contract && t(`configUi.distributor.contractStates.${status}`),
  ]

  // Once `onChange` brings a status without a `submitKey`, such as `pending`, the fields are
  // unmounted and what was typed is gone. If the request fails, the status stays and so do the
  // values.
  function submit(fields: PayeeContractRequest): void {
    setRequest('submit')
    run(async () => onChange(await distributorApi.submitPayeeContract(fields)))
  }

  function refresh(): void {
    setRequest('refresh')
    run(async () => {
      const newest = await distributorApi.refreshPayeeContract()
      onChange(newest)
      // A submit does not make this check, so `onSigned` follows a refresh only.
      if (newest.status === 'signed') onSigned()
    })
  }

  return (
    <SettingsSection
      sub
      title={title.filter(Boolean).join(' · ')}
      description={t('configUi.distributor.contractIntro')}
      contentClassName="account-form"
    >
      {status === 'failed' && (
        <ErrorLine>
          {contract?.errorMsg
            ? t('configUi.distributor.contractFailed', { reason: contract.errorMsg })
            : t('configUi.distributor.contractFailedNoReason')}
        </ErrorLine>
      )}
      {noteKey && (
        <p>
          {t(noteKey, {
            name: contract?.name ?? '--',
            idCard: contract?.idCardMasked ?? '--',
            phone: contract?.phoneMasked ?? '--',
          })}
        </p>
      )}
      {submitKey && banks.length === 0 && <p>{t('configUi.distributor.contractNoBank')}</p>}
      {submitKey && banks.length > 0 && (
        <ContractFields
          contract={contract}
          banks={banks}
          isBusy={isRunning}
          submitText={t(isSubmitting ? 'configUi.distributor.contractSubmitting' : submitKey)}
          onSubmit={submit}
        />
      )}
      {error !== undefined && <ErrorLine>{error || t('configUi.distributor.contractSubmitFailed')}</ErrorLine>}
      <div className="account-form__buttons">
        {submitKey && banks.length === 0 && (
          <Button onClick={onAddAccount}>{t('configUi.distributor.editAccountForm')}</Button>
        )}
        {canRefresh && (
          <Button disabled={isRunning} onClick={refresh}>
            {t(isRefreshing ? 'configUi.distributor.contractRefreshing' : 'configUi.distributor.contractRefresh')}
          </Button>
        )}
        {status === 'signing' && (
          <Button
            variant="primary"
            disabled={!contract?.signUrl}
            onClick={() => void openExternalUrl(contract?.signUrl ?? '')}
          >
            {t('configUi.distributor.contractGoSign')}
          </Button>
        )}
      </div>
    </SettingsSection>
  )
}

interface ContractFieldsProps {
  contract: PayeeContract | null
  /** The list holds at least one account. */
  banks: PayoutAccount[]
  /**
   * True during a refresh too, so that no submit can start beside it.
   */
  isBusy: boolean
  submitText: string
  onSubmit: (request: PayeeContractRequest) => void
}

function ContractFields({ contract, banks, isBusy, submitText, onSubmit }: ContractFieldsProps) {
  const { t } = useI18n()
  // Read from the contract once, on mount; a later contract does not overwrite what is typed. The
  // ID number and the phone start empty, as the contract is read here only for their masked forms,
  // which cannot be sent back.
  const [values, setValues] = useState({
    name: contract?.name ?? '',
    idCard: '',
    phone: '',
    bankAccountId: contract?.bankAccountId,
  })
  const [problemKey, setProblemKey] = useState<string>()
  // The account chosen, else the default one, else the first. The choice is looked up on each
  // render, so an id whose account has been deleted falls through to the next rule. The last step
  // relies on the list not being empty.
  const bank =
    banks.find(({ id }) => id === values.bankAccountId) ?? banks.find(({ isDefault }) => isDefault) ?? banks[0]!
  // Ties an input to the value of the same name. The bank select overrides `value` after the
  // spread, so that it shows the account worked out above even when nothing has been chosen yet.
  const field = (name: keyof typeof values) => ({
    fullWidth: true,
    value: values[name],
    onChange: (event: { target: { value: string } }) => setValues({ ...values, [name]: event.target.value }),
  })

  function submit(event: SubmitEvent): void {
    event.preventDefault()
    // Trimmed and put in capitals before the check, so what is checked is exactly what is sent: `
    // 1234567890123456x ` would go out without the spaces and with a capital X.
    const request = {
      name: values.name.trim(),
      idCard: values.idCard.trim().toUpperCase(),
      phone: values.phone.trim(),
      bankAccountId: bank.id,
    }
    const problem = findProblem(request, bank)
    // Set on success as well, which clears the message of an earlier attempt.
    setProblemKey(problem)
    if (!problem) onSubmit(request)
  }

  return (
    <form className="account-form" onSubmit={submit}>
      <Input label={t('configUi.distributor.contractName')} autoComplete="name" {...field('name')} />
      <Input
        label={t('configUi.distributor.contractIdCard')}
        autoComplete="off"
        maxLength={ID_CARD_LENGTH}
        {...field('idCard')}
      />
      <Input
        label={t('configUi.distributor.contractPhone')}
        inputMode="tel"
        autoComplete="tel"
        maxLength={PHONE_LENGTH}
        {...field('phone')}
      />
      <Select
        aria-label={t('configUi.distributor.contractBank')}
        options={[
          { value: '', label: t('configUi.distributor.contractSelectBank'), disabled: true },
          ...banks.map((account) => ({ value: account.id, label: describePayoutAccount(account) })),
        ]}
        {...field('bankAccountId')}
        value={bank.id}
      />
      <div className="account-form__buttons">
        {problemKey && <ErrorLine>{t(problemKey)}</ErrorLine>}
        <Button type="submit" variant="primary" disabled={isBusy}>
          {submitText}
        </Button>
      </div>
    </form>
  )
}

/**
 * Returns the text key of the first problem, or undefined if there is none. One problem is shown
 * at a time, in the order of the fields.
 */
function findProblem({ name, idCard, phone }: PayeeContractRequest, bank: PayoutAccount): string | undefined {
  // The name must match the holder of the selected account character for character, so choosing
  // another account can make a name that passed before fail.
  if (!name || name !== bank.accountName) return 'configUi.distributor.contractNameInvalid'
  if (!ID_CARD.test(idCard)) return 'configUi.distributor.contractIdCardInvalid'
  return isPhoneNumber(phone) ? undefined : 'configUi.distributor.contractPhoneInvalid'
}

export const RESEARCH_GROUP_ORDER: readonly string[] = [
  'key_stats',
  'valuation_ratios',
  'profitability_ratios',
  'liquidity_ratios',
  'solvency_ratios',
  'other',
  'revenue_by_business',
  'revenue_by_region',
]

/** The items as a reader expects them: ratios first, and then each statement from its top line down. */
export const RESEARCH_ITEM_ORDER: readonly string[] = [
  // Ratios and counts.
  `total_shares_outstanding float_shares_outstanding market_cap_basic number_of_shareholders number_of_employees
    price_earnings price_book price_sales price_cash_flow enterprise_value enterprise_value_ebitda
    return_on_equity return_on_assets return_on_invested_capital gross_margin operating_margin net_margin
    ebitda_margin interest_income_earn_assets interest_income_avg_total_deposits interest_expense_ib_liabs
    non_interest_income_revenue loss_ratio expense_ratio combined_ratio claims_to_premiums
    premiums_written_to_equity invested_income_to_assets current_ratio quick_ratio invent_turnover asset_turnover
    nonperf_loans_loans_gross nonperf_loans_loan_loss_rsrv nonperf_loan_common_equity loan_loss_coverage
    loan_loss_rsrv_loans_gross loan_losses_act_loans_gross loan_losses_act_loan_loss_rsrv
    demand_deposits_total_deposits cash_n_due_f_banks_total_deposits unearned_premium_to_total_capital
    reserve_to_total_capital debt_to_equity debt_to_asset long_term_debt_to_equity long_term_debt_to_assets
    equity_ratio total_deposits_total_assets savings_time_deposits_total_deposits loans_gross_total_deposits
    loans_gross_total_assets loan_loss_rsrv_total_assets loan_loss_rsrv_total_capital
    invested_assets_total_deposits invested_assets_total_assets invested_assets_n_loans_net_total_deposits
    common_equity_total_deposits total_capital_ratio tier1_capital_ratio common_equity_tier1_ratio
    tier2_capital_ratio ncavps_ratio life_ins_in_force`,
  // Income statement.
  `total_revenue premiums_earned total_investment_income interest_income interest_income_loans
    interest_income_government_securities interest_income_federal_funds interest_income_bank_deposits
    interest_income_other interest_expense interest_expense_banks_deposits interest_expense_federal_funds
    interest_expense_other other_borrowed_funds interest_income_net loan_loss_provision
    interest_income_net_after_llp non_interest_income trust_commissions_income trust_income commissions_income
    trading_account_income foreign_exchange_income investment_income realized_gains operating_income_other
    cost_of_goods cost_of_goods_excl_dep_amort dep_amort_exp_income_s depreciation amortization_of_intangibles
    amortization_of_deferred_charges gross_profit operating_expenses sell_gen_admin_exp_total research_and_dev
    sell_gen_admin_exp_other other_oper_expense_total non_interest_expense labor_expense equipment_expense
    depreciation_depletion non_income_taxes operating_provisions total_oper_expense losses_claims_n_reserves
    losses_benefits_n_adjustments long_term_insurance_reserves oper_income total_non_oper_income non_oper_income
    non_oper_interest_income pretax_equity_in_earnings other_income non_oper_interest_exp interest_expense_on_debt
    interest_capitalized unusual_expense_inc impairments restructuring_charge legal_claim_expense
    unrealized_gain_loss other_exceptional_charges pretax_income income_tax income_tax_current
    income_tax_current_domestic income_tax_current_foreign income_tax_deferred income_tax_deferred_domestic
    income_tax_deferred_foreign income_tax_credits equity_in_earnings after_tax_other_income minority_interest_exp
    net_income_bef_disc_oper discontinued_operations net_income preferred_dividends dilution_adjustment
    diluted_net_income basic_shares_outstanding diluted_shares_outstanding earnings_per_share_basic
    earnings_per_share_diluted ebitda ebit`,
  // Balance sheet.
  `total_assets total_liabilities total_equity total_liabilities_shrhldrs_equity total_debt net_debt
    book_value_per_share book_tangible_per_share accrued_expenses other_equity_total unrealized_gain
    common_equity_tier1 tier1_capital tier2_capital risk_weighted_assets nonperf_loans loan_losses_act
    loan_losses_net`,
  // Cash flow.
  `cash_f_operating_activities cash_f_investing_activities cash_f_financing_activities foreign_exch_effects
    misc_funds net_chg_in_cash free_cash_flow free_cash_flow_per_share cash_per_share cash_taxes_paid
    cash_interest_paid`,
  // Dividends.
  `dps_common_stock_prim_issue dividends_yield dividend_payout_ratio`,
].flatMap((items) => items.split(/\s+/))

/** What has no place comes last. */
export function placeIn(order: readonly string[], id: string): number {
  const place = order.indexOf(id)
  return place < 0 ? order.length : place
}

/**
 * The English words of typed requests, in a row for each meaning: "role value ; words". The roles stand in `Word.ts`, and a value
 * says which one: "verb remove", "indicator RSI". It is "." where the role says it all.
 *
 * - Blanks part the words, and "_" is a blank within one. A long row goes on in the next line, behind two blanks.
 * - "#" stands for a number, as in "#_day_average".
 * - "~" marks a verb that may also stand behind its thing: "the RSI can go".
 * - A word in several rows can mean any of them, and rather the first.
 *
 * Before a word joins the row "drop", ask whether any sentence turns on it. Whatever stands in no row refuses its request.
 */
export const ENGLISH_WORDS = `
verb raise ; raise move_up bump_up push_up increase bump
verb lower ; lower move_down bring_down push_down drop_it_by decrease reduce
verb add ; add include insert throw_on slap_on bring_in set_a set_an set_up put_a put_an put_on put_up put_in put plus
  stick_on stick drop_in apply slap chuck whack pop throw_in throw pop_in chuck_on slap_in re-add save append with w/
verb put ; drop_it_into drop_it_in drop_this_into drop_this_in drop_them_into stick_it_in pop_it_in put_it_in
  put_it_into put_this_in put_this_into throw_it_in
verb overlay ; overlay superimpose
verb compare ; compare
verb want ; i_want i_need i'd_like i_would_like can_i_have can_i_get can_we_have can_we_get could_i_have could_i_get give_me get_me gimme give
  need want i'd_prefer i_prefer prefer i'd_rather_have i'd_rather_see i'd_love i'd_love_to_see please pls plz
verb see ; see look_at have_a_look_at check_out view take_me_to
verb show ; show bring bring_up display pull_up show_me load let_me_see use unhide call_up make_visible reveal
  make_visible_again find detect show_up unhide_the pop_up let_me_have ~visible
verb open ; open launch
verb on ; turn_on switch_on enable activate
verb remove ; remove only_remove only_delete remove_only delete_only delete drop lose kill get_rid_of get_rid erase
  take_away take_off take_out scrap ditch bin rub_out throw_out dump cut unload strip yank chuck_out take_it_down
  i'm_done_with pull knock_off ~can_go ~has_to_go ~have_to_go ~should_go ~must_go get_rid_of_it zap nuke trash discard
  remove_away clear_away i'm_finished_with i_am_finished_with done_with_the
verb needless ; ~no_want i_no_longer_need ~not_needed ~isn't_needed ~aren't_needed ~not_necessary ~unnecessary ~no_longer_needed
  ~is_no_longer_needed ~are_no_longer_needed i_don't_need don't_need i_don't_need_the no_need_for i_have_no_use_for
verb clear ; clear wipe clean_up clear_off clear_out empty clean wipe_clean
verb off ; close turn_off switch_off turn_of disable deactivate shut switch_it_off
verb hide ; hide make_invisible hide_away don't_show do_not_show stop_showing collapse ~invisible ~not_visible
verb move ; move drag shift slide nudge drop
verb change ; change switch swap convert turn_into go_to go_back_to back_to move_to swap_to change_to switch_to
  switch_over_to switch_back_to flip_to flip jump_to jump_back_to replace adjust tweak turn_it_into set_it_to take_it_to
  return_to take_me_back_to get_back_to let's_go_to scroll_to scroll_back_to zoom_in_to zoom_into zoom_to flip_the
  put_on put_it_on put_them_on zoom_out_to switch_me_to bring_it_to set_back_to reset_to flip_over_to swap_over_to
  swap_back_to go_with drop_down_to go_down_to step_down_to go_up_to move_up_to move_down_to step_up_to set_the make_the
  set_my make_my
verb set ; make set paint colour color turn put_it_on put_them_on split divide get put let's_do can_we_do could_we_do do_it_in
verb draw ; draw mark mark_out mark_off plot sketch highlight trace shade shade_in
verb alert ; alert_me notify_me let_me_know tell_me_when tell_me_if tell_me_once tell_me ping_me buzz_me warn_me
  remind_me i_get_a_ping shout give_me_a_shout message_me text_me give_me_a_heads_up lmk ping alert_if alert_when
  wake_me alrt_me i'd_like_to_know_if i'd_like_to_know_when i_want_to_know_if i_want_to_know_when give_me_an_alert alrt
  drop_me_a_message drop_me_a_line holler beep_me ring_me shout_at_me shout_if shout_when sound_an_alert wake_me_up
  wake_me_up_if wake_me_up_when inform_me let_me_hear sound_the_alarm give_me_a_ping give_me_a_nudge send_me_an_alert
  send_me_a_notification send_a_notification send_an_alert i_want_to_know i_want_an_alert heads_up_if heads_up_when
  notify notify_when
verb follow ; follow star bookmark track add_a_star mark_with_a_star favourite favorite
verb guard ; watch keep_an_eye_on keep_watching
verb unfollow ; unfollow stop_following stop_watching unstar unwatch stop_tracking take_the_star_off
  take_the_star_off_of remove_the_star_from
verb pause ; pause ~on_hold hold suspend freeze put_on_hold stop_ringing shut_up quiet mute_it
verb mute ; mute silence snooze stop_notifying_me stop_alerting_me stop_the_alerts stop_alerts stop_pinging_me
  do_not_disturb
verb resume ; resume unpause unmute continue carry_on reactivate restart turn_back_on switch_back_on re-enable reenable
verb start ; start begin run
verb exit ; exit leave end quit stop finish done_with get_out_of get_me_out_of
verb step ; step step_forward advance go_forward forward move_forward fast_forward skip
verb play ; play carry_on_playing keep_playing play_it run_it
verb create ; create make_a make_me_a make_a_new create_a start_a set_up_a build_a
verb pin ; pin
verb rename ; rename call
verb undo ; undo take_that_back take_it_back revert roll_back undo_that undo_it undo_this roll_it_back
  put_that_back change_it_back ctrl_z switch_it_back take_back go_back_one_step
  put_it_back_how_it_was put_it_back_the_way_it_was back_to_how_it_was back_to_the_way_it_was put_it_back_to_how_it_was
  put_everything_back go_back go_back_please
verb restore ; restore put_it_back bring_it_back undelete
verb redo ; redo redo_it redo_that
verb cancel ; cancel call_off
verb keep ; keep leave_alone leave don't_touch do_not_touch don't_change ~can_stay ~stays ~stay ~as_they_are ~as_it_is
  ~as_is ~untouched ~alone ~should_stay ~is_fine ~are_fine ~can_remain ~remains i_still_need still_need i_need_to_keep
  hang_on_to hold_on_to
verb only ; only_keep keep_only leave_only just_keep only_leave keep_just just_leave
forbid remove ; don't_delete don't_remove don't_close don't_clear do_not_delete do_not_remove not_delete not_remove
  without_deleting without_removing no_need_to_remove
forbid hide ; don't_hide
forbid add ; don't_add without_adding do_not_add not_add
particle on ; on back_on again_on up
particle back ; back
particle off ; off off_of gone away
particle out ; out_of out outta
not is ; isn't it's_not not_the
not want ; no without
not . ; don't not never do_not none no_need_to
instead behind ; instead_of rather_than
when . ; if when once as_soon_as whenever in_case
except after ; except but_leave but_not everything_but all_but except_for apart_from other_than besides
except before ; excepted aside
ask . ; what why how who which does is are did do should will good idea what's where was were has
ask tell ; explain tell_me_how tell_me_what tell_me_why tell_me_about describe walk_me_through talk_me_through
can . ; can_u could_u would_u could_ya would_ya can_you could_you would_you can_i can_we could_i could_we would_you_mind will_you may_i
remark . ; they're_distracting it's_distracting too_noisy too_many too_cluttered too_busy too_messy too_bright too_dark too_small cluttered is_ugly ugly
  they_disturb in_the_way are_in_the_way is_in_the_way they're_in_the_way it's_in_the_way annoying distracting
  my_eyes_hurt i_never_use i_never_use_it i_never_use_them i_don't_use i_don't_use_it it's_too_noisy it's_too_bright
  i'm_in_a_meeting in_a_meeting is_annoying too_thin too_thick too_light too_faint too_big too_large
  takes_up_too_much_space too_slow too_fast i'm_going_to_sleep i'm_off_to_bed i_liked_the_old_one_better
  i_liked_the_old_one i_liked_it_better_before i_liked_it_before it_was_better_before
remark see ; so_i_can_see so_that_i_can_see so_i_see so_that_i_see so_we_can_see so_i_can_see_more so_i_can_see_better
  so_i_can_see_more_clearly to_see_better see_better see_more_clearly better more_clearly
agents . ; your yours you_drew you_made you_added you_put you_marked you_have_drawn you've_drawn you_have_made
  you've_made you_just_drew what_you_drew what_you_marked everything_you_drew
strange . ; after unless before until later tomorrow log_in log_out log_off earlier maybe automatically while there
  great more like plan price_target broker trade short shirt stock_market stocks chat shot snow alter in_a_grid
  into_a_grid bands band on_top_of on_top_of_it on_top_of_that useless old expired duplicate duplicated unused outdated
  clear_notifications clear_my_notifications clear_all_notifications clear_the_notifications clear_all_my_notifications
  price_line price_lines last_price_line
timeframe intraday ; intraday intraday_view intraday_chart
timeframe #m ; #m #min #mins #minute #minutes #_m #_min #_mins #_minute #_minutes #-minute #-min #m_chart #min_chart
  #_minute_chart #-minute_chart #_min_chart #_minute_candles #_minute_bars #-minute_candles #m_candles
timeframe #H ; #h #hr #hrs #hour #hours #_h #_hr #_hour #_hours #-hour #-hr #h_chart #hr_chart #_hour_chart #-hour_chart
  #_hr_chart #_hour_candles #_hour_bars #-hour_candles #h_candles
timeframe 1h ; hourly hourly_chart hourly_bars hourly_candles
timeframe 30m ; half_hourly half_hour half-hour half-hourly
timeframe 1d ; daily 1d day_chart daily_chart daily_bars daily_candles one_day 1_day_candle 1_day_candles 1_day_chart
  1_day_bars day_candles dailies daily_view one_day_chart 1-day 1-day_chart
timeframe 1w ; weekly 1w 1wk week_chart weekly_chart weekly_bars weekly_candles wekly weekly_view weeklies 1-week
  1-week_chart one_week_chart
timeframe 1mo ; monthly 1mo month_chart monthly_chart monthly_bars monthly_candles monthly_view 1-month 1-month_chart
  one_month_chart
timeframe 1q ; quarterly quarterly_chart
timeframe 1y ; yearly yearly_chart annual_chart
timeframe longer ; higher_timeframe next_higher_timeframe longer_timeframe bigger_timeframe bigger_time_frame
  one_timeframe_up next_timeframe longer_time_frame higher_time_frame one_timeframe_higher timeframe_higher
  up_a_timeframe up_one_timeframe
timeframe shorter ; lower_timeframe shorter_timeframe smaller_timeframe smaller_time_frame one_timeframe_down
  previous_timeframe shorter_time_frame lower_time_frame one_timeframe_lower timeframe_lower down_a_timeframe
  down_one_timeframe
timeframe #D ; #day_chart #day_candles #day_bars #d_chart
timeframe #W ; #week_chart #week_candles #week_bars
type candle ; normal_ones regular_ones candlesticks candlestick solid_candles candlestick_chart candle_chart normal_candles regular_candles
  normal_candlesticks standard_candles regular_candlesticks ordinary_candles plain_candles default_candles candle_charts
  candlestick_charts
type candles ; candles candle
type hollow ; hollow_candles hollow hollow_candlesticks hollow_candle unfilled_candles
type line ; line_chart simple_line simple_line_chart a_line_chart line_graph line_view as_a_line to_a_line into_a_line
  a_simple_line line_charts it_a_line it_a_line_chart
type heikinashi ; heikin_ashi heikinashi heiken_ashi hiekin_ashi heikin-ashi heikin heikin_ashi_candles heiken
  ha_candles
type markers ; line_with_markers line_with_dots
type area ; area_chart area mountain_chart area_graph area_charts
type ohlc ; bar_chart ohlc_bars ohlc ohlc_chart american_bars bar_charts
type bars ; bars
type renko ; renko renko_chart renko_bricks
type kagi ; kagi kagi_chart
type point_figure ; point_and_figure point_&_figure p&f point_and_figure_chart
type range ; range_bars range_bar
type line_break ; line_break three_line_break
type baseline ; baseline baseline_chart
type step ; step_line step_chart
type volume_candle ; volume_candles
type column ; column_chart columns
type high_low ; high_low_chart high-low_chart high_low_bars high-low_bars
scale log ; log_scale log logarithmic logarithmic_scale on_a_log_scale log_axis log_chart log_view log_price_axis
  logarithmic_axis logarithmic_price_axis log_scaling log_price_scale
scale percent ; percent_scale percentage_scale percent percentage percentage_axis percent_axis
scale linear ; linear_scale normal_scale linear regular_scale arithmetic_scale
theme light ; light_theme light_mode light white_theme day_mode bright_mode white_background bright_theme lights_on
  make_the_background_white make_the_background_light background_white
theme dark ; dark_theme dark_mode dark night_mode dark_background black_theme black_background night_theme darkmode
  dark-mode turn_the_lights_off lights_off lights_out make_the_background_black make_the_background_dark
  background_black
colors green_up ; green_up green_up_red_down green_for_up red_for_down green_up_and_red_down
  green_for_up_and_red_for_down
colors red_up ; red_up red_up_green_down red_for_up green_for_down red_up_and_green_down red_for_up_and_green_for_down
colors swapped ; swap_red_and_green reverse_the_price_colors swap_the_price_colors reverse_the_price_colours swap_the_candle_colors swap_the_candle_colours reverse_the_candle_colors
  swap_the_red_and_green swap_red_and_green_around switch_red_and_green swap_the_colors_of_the_candles
direction up ; rising_prices rising_candles up_candles rising candles_up rising_bars up_bars bullish_candles
  green_candles up_candle
direction down ; falling_prices falling_candles down_candles falling falling_bars down_bars bearish_candles down_candle
grid 1x1 ; single_chart one_chart 1_chart just_one_chart unsplit unsplit_the_screen no_split 1x1 1_by_1 1x1_grid
  1x1_layout 1_by_1_grid 1_by_1_layout
grid 1x2 ; split_screen split_the_screen splitscreen split_view 2x1_layout split_the_chart 1x2 1_by_2 1x2_grid
  1x2_layout 1_by_2_grid 1_by_2_layout split_the_screen_in_two split_in_two split_in_half split_it_in_two
  split_the_chart_in_two two_charts
grid #charts ; #_charts #_chart_view #-chart_layout #_chart_layout #_panes #_chrts #_windows #_chart_grid #_graphs
  #-chart_view #_chart_windows #_views #_screens #-way_split
grid 2x1 ; stacked_charts one_above_the_other 2x1 top_and_bottom 2_by_1 2x1_grid 2x1_layout 2_by_1_grid 2_by_1_layout
grid 2x2 ; 2x2 four_way_split 2x2_grid 2_by_2 2x2_layout 2_by_2_grid 2_by_2_layout split_it_in_four split_in_four
  split_into_four in_four
grid 3x3 ; 3x3 3_by_3 3x3_grid 3x3_layout 3_by_3_grid 3_by_3_layout
grid 2x3 ; 2x3 2_by_3 2x3_grid 2x3_layout 2_by_3_grid 2_by_3_layout
grid 1x3 ; 1x3 three_charts_in_a_row 1_by_3 1x3_grid 1x3_layout 1_by_3_grid 1_by_3_layout
grid 3x1 ; 3x1 3_by_1 3x1_grid 3x1_layout 3_by_1_grid 3_by_1_layout
grid 3x2 ; 3x2 3_by_2 3x2_grid 3x2_layout 3_by_2_grid 3_by_2_layout
grid more ; another_chart a_second_chart one_more_chart a_new_chart an_extra_chart open_a_second_chart second_chart_too
  add_a_second_chart a_third_chart add_a_third_chart open_another_chart add_another_chart extra_chart one_more_window
  another_window another_pane a_new_chart_window a_fresh_chart open_a_new_chart
grid next ; next_to_this next_to_this_one next_to_this_chart next_to_it beside_this_one beside_this_chart beside_it
  alongside alongside_this_one below_this_chart below_this_one under_this_chart under_this_one beside_that alongside_it
  alongside_this_chart alongside_this alongside_the_chart
view in ; zoom_in zoom closer zoom_in_closer zoom_in_more get_closer enlarge magnify bigger make_it_bigger
  make_the_chart_bigger blow_up
view out ; zoom_out zoom_out_more zoom_back_out make_it_smaller make_the_chart_smaller more_history more_of_the_history
  further_back show_more
view newest ; latest_bar latest_candle latest_bars latest newest_bar newest_candle the_latest most_recent_bar
  most_recent_candle latest_price current_bar latest_candles newest latest_data the_latest_bar the_latest_candle
  the_newest_bar the_newest_candle today reset_the_zoom reset_zoom reset_the_view scroll_to_the_end scroll_to_the_right
  the_right_end the_far_right
volume . ; volume volume_bars volume_pane volumes volume_chart trading_volume vol
switch volumeMaEnabled ; volume_average volume_ma average_volume volume_moving_average average_of_the_volume
  moving_average_of_volume average_on_the_volume
switch showGrid ; grid gridlines grid_lines background_grid background_lines lines_in_the_background
switch showHighLowMarks ; high_low_marks high/low_marks high_and_low_marks high_low_labels high_and_low_labels
  high_and_low_markers high/low_labels
switch showCrosshair ; crosshair crosshairs cross_hair cross_hairs
switch showChartWatermark ; watermark water_mark
switch showGapMarks ; gap_marks gaps gap_markers price_gaps
switch showLabels ; price_labels price_label labels
switch showCrosshairInfoPanel ; info_panel info_box data_box
switch invertScale ; upside_down inverted_scale invert_the_scale invert_scale invert_the_chart flip_the_chart
  invert_the_price_axis invert_the_axis inverted
switch showDragonMarks ; dragon-tiger_marks dragon_tiger_marks
panel news ; news news_panel headlines news_feed news_tab latest_news
panel review ; review review_panel daily_review review_page
panel alerts ; alerts_panel alert_list alerts_list alert_panel alerts_tab list_of_alerts
panel watchlist ; watchlist_panel watchlist_tab
panel dragon ; dragon-tiger_list dragon_tiger_list dragon_tiger
panel orderflow ; order_flow order_book market_depth orderbook order_book_panel depth time_and_sales tape
  order_flow_panel level_2 bids_and_asks
panel auction ; rankings top_gainers gainers
panel script_editor ; script_editor script_studio code_editor
panel education ; lessons learning_center learning_centre courses tutorials lesson academy
analysis CHANLUN ; chanlun chan_lun chan_theory chan
analysis SMC ; smart_money smc smart_money_concepts
analysis DOW_THEORY ; dow_theory
analysis PATTERNS ; patterns pattern_recognition chart_patterns candlestick_patterns candle_patterns pattern_detection
analysis RESONANCE ; resonance
analysis DIVERGENCE_PANEL ; divergence divergences divergence_panel macd_divergence rsi_divergence macd_divergences
  rsi_divergences divergence_lines
analysis VOLUME_PROFILE ; volume_profile volume_by_price
analysis WYCKOFF ; wyckoff wyckoff_phases
analysis MAIN_FORCE ; main_force
hidden . ; hidden the_hidden
analysisPart CHANLUN ; strokes pivot_zones buy_and_sell_points fractals buy_points sell_points
analysisPart WYCKOFF ; accumulation distribution phases wyckoff_phase
analysisPart PATTERNS ; dojis doji hammers engulfing engulfing_candles head_and_shoulders double_bottoms double_tops
  triangles flags cup_and_handle triangle hammer wedge wedges harami morning_star evening_star double_bottom double_top
  pennants
word analysis ; analysis theory labels marks
drawing horizontalLine ; horizontal_line horizontal_lines price_line hline horizontal horizontals level straight_line
  flat_line a_horizontal
drawing line ; line lines price_lines
drawing trendLine ; trend_line trendline trend_lines trendlines trend-line downtrend_line uptrend_line down_trend_line
  up_trend_line downtrend_lines uptrend_lines trend-lines
drawing fibonacci ; fib fibonacci fib_retracement fibonacci_retracement fib_levels fibs fibonacci_levels
  fib_retracements fibonacci_retracements fibo retracement
drawing rectangle ; box rectangle boxes rectangles zone zones the_area area_between the_zone
drawing verticalLine ; vertical_line vertical_lines
drawing arrow ; arrow arrows
drawing parallelChannel ; channel parallel_channel
drawing ray ; ray rays
drawings . ; drawings drawing my_lines these_lines the_lines all_lines my_marks chart_drawings markings scribbles
  drawn_lines lines_i_drew everything_i_drew my_drawings all_the_lines annotations lines_i_made lines_i_made_myself
  lines_i've_drawn stuff_i_drew things_i_drew everything_drawn scribblings marks every_mark all_marks
levels . ; support_and_resistance key_levels support/resistance levels s/r support_and_resistance_levels s&r
  important_levels resistance_and_support support_&_resistance support_resistance
levels support ; support support_level support_levels support_line
levels resistance ; resistance resistance_level resistance_levels resistance_line
alerts one ; alert price_alert alarm reminder notification
alerts . ; alerts price_alerts alarms reminders notifications
watchlist . ; watchlist watch_list my_list list my_watchlist on_my_watchlist on_the_list on_my_list on_the_watchlist
  favorites favourites favs watch-list my_watch_list the_list my_favorites my_favourites favourites_list favorites_list
  star_list
group new ; new_group new_watchlist_group
group . ; group watchlist_group groups folder
position first ; first to_the_top at_the_top to_the_front on_top top first_place to_top
position last ; last to_the_bottom at_the_bottom to_the_end bottom
replay . ; replay bar_replay the_replay replay_mode replaying playback market_replay
replay live ; live live_market the_live_market live_prices the_live_chart real_time real-time realtime the_present
speed . ; speed replay_speed playback_speed
speed #x ; #x #_times #_times_speed #x_speed
speed #x:2 ; double_speed twice_the_speed twice_as_fast
degree faster ; faster speed_up quicker speed_it_up a_bit_faster
degree slower ; slower slow_down slow_it_down a_bit_slower
nextBar . ; next_bar next_candle one_more_bar
undo last ; last_step last_change the_last_thing_you_did what_you_did last_action the_last_one what_you_just_did
  the_last_thing last_edit
undo look ; colour_back colour_back_how_it_was colour_back_the_way_it_was color_back color_back_how_it_was
  color_back_the_way_it_was old_colour old_colour_back old_color old_color_back original_colour original_color
undo all ; everything_you_did all_changes everything_you_just_did all_of_that
indicators . ; indicators studies technicals technical_indicators all_indicators these_indicators those_indicators
  every_indicator each_indicator every_single_indicator all_the_indicators
word indicator ; indicator study
chart . ; chart charts from_the_chart from_my_chart on_the_chart to_the_chart to_this_chart on_my_chart to_my_chart
  on_this_chart in_the_chart graph window pane graphs
rest . ; rest the_rest others the_others everything_else all_others all_the_others all_the_rest anything_else other
newCharts . ; new_charts new_chart default_chart_type default_chart by_default future_charts the_default default
period . ; period periods length settings parameters params parameter setting
all everything ; everything
all . ; all every all_of_them all_my all_the every_single all_of all_of_my all_of_the completely
  both_of_those
some first ; first first_one
some second ; second second_one
some last ; last_one
some one ; one
some . ; some two_of two three a_few
it shown ; this_stock this_ticker this_symbol this_instrument this_one this_company this_coin current_symbol
  current_stock the_current_stock the_current_symbol current_ticker current_instrument
it them ; them these those all_of_these all_of_those
it its ; its
it . ; it this that that_one the_one_i_just_added it's the_one_i_just_set the_one_i_just_made the_one_you_just_added
into . ; in_it to_it into_it in_there in_that_group to_that_group to_the_group into_that_group
pane main ; main_pane main_chart on_the_price on_the_price_chart
pane sub ; sub_pane subchart separate_pane lower_pane under_the_price below_the_price under_the_chart below_the_chart
  in_a_sub_pane in_a_subpane bottom_pane
pane below ; below underneath at_the_bottom the_lower to_the_bottom
place right ; right_one right_chart the_right_one right on_the_right on_the_right_chart to_the_right right_side
  right-hand_chart right_hand_chart on_the_right_side right_window right-hand right_pane
place left ; left_one left_chart left on_the_left on_the_left_chart to_the_left left_side left-hand_chart
  left_hand_chart on_the_left_side left_window left-hand left_pane
place top ; top_chart upper_chart
place bottom ; bottom_chart lower_chart
place other ; other_chart the_other_chart other_one the_other_one other_charts the_other_charts other_window
  the_other_window
place 1 ; first_chart chart_1 chart_one
place 2 ; second_chart second_one chart_2 chart_two
place 3 ; third_chart chart_3
place 4 ; fourth_chart chart_4
place all ; both_charts both every_chart all_charts on_every_chart on_both_charts on_both all_the_charts each_chart
  all_my_charts both_of_the_charts both_windows
both . ; both
place this ; this_chart current_chart
once . ; once only_once just_once
relation above ; above rises_to rises_above breaks_above over goes_above goes_over up_to climbs_to exceeds goes_past
  past gets_above is_above moves_above rises_over breaks_over climbs_above crosses_above goes_up_to gets_over tops
  passes is_over breaks_through breaks_out_above jumps_above rallies_to climbs_over hits_above goes_higher_than
  higher_than more_than breaks_out_of surpasses runs_to moves_over trades_above climbs_past rise_to rise_above go_above
  go_over break_above break_over climb_above climb_to climb_over get_above get_over move_above close_above trade_above
  went_above broke_above
relation below ; below falls_to falls_below drops_to drops_below under breaks_below dips_below goes_below down_to
  falls_under drops_under dips_under gets_below is_under is_below dips_to goes_under slips_below goes_down_to
  crosses_below sinks_below breaks_under is_less_than less_than lower_than comes_down_to falls_back_to pulls_back_to
  breaks_down_below slides_below tanks_below moves_below loses trades_below falls_through drops_through fall_to
  fall_below fall_under drop_to drop_below drop_under dip_below dip_under go_below go_under break_below get_below
  get_under move_below sink_below slip_below close_below trade_below down_below fell_below dropped_below
relation cross ; reaches hits gets_to touches crosses comes_to gets_there breaks reach hit touch at is_at trades_at
  goes_to gets_back_to goes gets moves trades comes climbs_back falls_back gets_back is_trading
relation rises ; rises gains climbs goes_up goes_up_by jumps is_up rises_by up gains_more_than rises_more_than is_up_by
  pumps moves_up rallies rises_over rise gain climb higher
relation falls ; drops falls dips goes_down goes_down_by loses is_down drops_by falls_by down drops_more_than
  falls_more_than is_down_by dumps crashes declines tanks slides drops_over falls_over fall drop_by fall_by dip lose
  lower
sign golden_cross ; golden_cross bullish_cross crosses_up bullish_crossover makes_a_golden_cross has_a_golden_cross
  golden_crosses
sign death_cross ; death_cross dead_cross bearish_cross crosses_down bearish_crossover makes_a_death_cross death_crosses
sign bullish_divergence ; bullish_divergence
sign bearish_divergence ; bearish_divergence
sign overbought ; overbought gets_overbought is_overbought
sign oversold ; oversold gets_oversold is_oversold
field high ; high highs highest_price high_price highest_point top_price peak
field low ; low lows lowest_price low_price lowest_point
field close ; close closing_price close_price closes
field highLow ; high_and_low high_and_the_low highs_and_lows high_low
field open ; opening_price open_price opening today's_open the_open
latest . ; current_price latest_price last_price present_price price_now today's_price market_price
look red ; red in_red
look green ; green in_green
look blue ; blue in_blue
look yellow ; yellow in_yellow
look orange ; orange in_orange
look purple ; purple violet in_purple
look pink ; pink in_pink
look black ; black in_black
look grey ; grey gray in_grey in_gray
look white ; white in_white
look thick ; thick thicker bold wider bolder fatter thicken thicken_the
look thin ; thin thinner narrower finer thin_out slim
look dashed ; dashed dashed_line dashes a_dashed_line
look dotted ; dotted dotted_line a_dotted_line
look solid ; solid solid_line a_solid_line
look #px ; #px #_px #_pixels #_pixel #_pixels_wide
number # ; #_dollars #_bucks #_points #_yuan #_usd #_usdt #_dollar #_euros #_won #_yen
clock # ; #pm #am #_pm #_am #_o'clock
between . ; between
band upper ; upper_band upper_line upper_bollinger_band
band lower ; lower_band lower_line lower_bollinger_band
band middle ; middle_band middle_line
moment . ; for_a_sec for_a_minute for_a_moment for_a_while for_a_bit for_the_moment temporarily for_now
repeat . ; every_time each_time whenever each_and_every_time
purpose . ; stop stop-loss stop_loss take_profit take-profit target entry profit my_stop
param multiplier ; multiplier factor
param stdDev ; standard_deviation standard_deviations std_dev stdev std_devs deviations deviation
days # ; #_months #_month #_years #_year #_weeks #_week #m_view half_a_year a_year a_month
word name ; name
word background ; background background_color background_colour theme skin
word price ; price the_price share_price prices
word color ; colour color colours colors
word size ; brick_size bricks brick_height box_size brick
word width ; width line_width thickness
word axis ; price_axis axis y-axis scale price_scale
word pane ; panel pane subpanel subchart sub_pane box sidebar
bars # ; #_bars #_candles #_bar #_candle #_steps #_candlesticks #_bars_forward #_bars_ahead
percent # ; #% #_percent #_% #pct #_per_cent
just . ; only just_the
last . ; last past latest_few recent most_recent nearest closest
indicator MA ; #_day #_day_ma #_day_average #_day_line #_day_moving_average #_ma #_moving_average #_day_averages
  #-day_ma #-day_moving_average #-day_average #-day_line #-period_ma #-period_moving_average #_period_moving_average
  #_period_ma #dma #_dma #_day_moving_averages #_day_sma #_day_simple_moving_average averages moving_averages
  moving_average average_line average ma mas moving_avg moving_avgs #_day_moving_avg #_day_avg sma simple_moving_average
  simple_moving_averages avg averages_please #-day_averages
weeks # ; #_weeks #_week #-week
length # ; #_days #_day #-day #_periods #_period #-period
indicator EMA ; #_ema #_day_ema #_day_exponential_moving_average #_period_ema #-day_ema #-period_ema ema emas
  exponential_moving_average exponential_moving_averages exponential_average exponential_moving_avg exponential_ma
indicator BOLL ; bollinger_bands bollinger bbands boll_bands bolinger_bands bollinger_band bbs bollingers bolinger
  bollinger's_bands
indicator KDJ ; stochastic stochastics stoch kdj stochastc stochastic_oscillator kd
indicator STOCHRSI ; stochastic_rsi stoch_rsi
indicator RSI ; relative_strength_index relative_strength
indicator MACD ; mcad mac-d macds
indicator ICHIMOKU ; ichimoku ichimoku_cloud ichimoku_clouds cloud
indicator SAR ; parabolic_sar sar parabolic psar
indicator SUPERTREND ; supertrend super_trend
indicator ATR ; average_true_range
indicator VPVR ; visible_range_volume_profile visible_range_profile
indicator CHIPDIST ; chip_distribution
indicator NINE_TURN ; nine_turn td_nine td9
indicator DONCHIAN ; donchian donchian_channel donchian_channels
indicator KELTNER ; keltner keltner_channel keltner_channels
indicator VWAP ; vwap volume_weighted_average_price volume-weighted_average_price volume_weighted_average
indicator OBV ; on_balance_volume on-balance_volume
indicator CCI ; commodity_channel_index
indicator WILLR ; williams williams_%r williams_r
indicator MOM ; momentum
indicator MFI ; money_flow_index money_flow
indicator VEGAS ; vegas vegas_tunnel
to . ; to into as -> for_a for should_be should_have should_use up_to down_to should_start_as back_to
object . ; by
object with ; with
link but ; but
link . ; then plus_also and_then and_also afterwards after_that while_you're_at_it though however
also . ; too also as_well as_well_please same_for the_same_for same_on the_same_on same_with the_same_with
or . ; or
beside . ; next_to_each_other side_by_side beside_each_other together side-by-side in_one_window in_one_view
  on_one_screen on_the_same_screen in_the_same_window beside next_to
oops mean ; sorry i_mean i_meant sorry_i_meant
oops . ; no_wait no_sorry oops scratch_that actually no, actually_no wait_no never_mind nevermind that's_wrong
  that's_not_it not_that not_that_one wrong_one forget_it forget_that
and . ; and n & as_well_as and_the +
called . ; called named name_it call_it titled saying label_it label_it_as labelled labeled
drop one ; a an
drop from ; from
drop . ; the my me i i'd i'll i_would like_to would could you in of now want need let's let ok okay here so just 's
  s we're kindly hey as_well on_here turn take chart_type timeframe time_frame interval little bit a_little a_bit of_the
  as_a color_of colour_of have yes yeah quickly mate sir bars with_the got gotta wanna on_the_candles mode to_my from_my
  we again go quick quickly_please hi hello cheers right_now and_please style it_please wait well then_please stock
  ticker over_to when_you_can on_it i'd_like_to i_want_to want_to i_need_to i_would_like_to need_to screen display_mode
  at instead ye yep yup dear buddy there one's lets let's_see try now_please if_you_can if_possible real_quick
  right_away straight_away asap um ok_so alright cool nice perfect today's mode_please simple be would_be_nice
  nice_to_have fine more yet around rather again_please new let_us show_us don't_forget_to do_not_forget_to remember_to
  our currency_pair exchange_rate custom important main_the hand-drawn lah page instead_please real_quickly
  just_now_please also_please if_you_would cheers_thanks the_whole both_the is_enough anymore any_more any_longer
  i've_set i_set i_drew i've_drawn i_made the_start_of start_of the_beginning_of beginning_of lemme if_available
  if_you_have_it if_that's_possible layer session i_just_added i_added sse: szse: hkex: nasdaq: nyse:
drop polite ; for_me thanks thank_you thanks_a_lot thx ty cheers_mate lah mate_please pretty_please please pls plz
`

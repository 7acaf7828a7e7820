/**
 * The Chinese and English words of typed requests: a row for each meaning, "role value ; Chinese ; English", which may go on
 * behind two blanks. Other languages have tables of their own in `words/`. Blanks part the words, and "_" is a blank within
 * one. "#" stands for a number before it: "#日线" is in "20日线". Chinese is read in simplified characters. A word in several
 * rows can mean any of them, and rather the first.
 *
 * Before a word joins the row "drop", ask whether any sentence turns on it. Whatever stands in no row refuses its request.
 */
export const VOCABULARY = `
verb raise ; 上移 提高 调高 往上移 往上挪 上调 往上抬 抬高 往上调 往上调高 抬高点 ; raise move_up bump_up push_up increase bump
verb lower ; 下移 降低 调低 往下移 往下挪 下调 往下调 压低 ; lower move_down bring_down push_down drop_it_by decrease reduce
verb add ; 加 加上 加个 加一个 再加个 添加 添 添上 添个 增加 新增 放 放上 放上去 放个 装上 装个 加进来 加回 加回来 加回去 挂上 挂个 设 设置 设定 弄上 整上 上个 带上 加载 插入 搞 搞个 挂 补 补上 上一个 配
  配个 配上 扔 多加 多加个 加载上 设个 设一个 弄点 整点 搞点 加点 来点 弄几个 ; add include insert throw_on slap_on bring_in set_a set_an set_up put_a put_an
  put_on put_up put_in put plus stick_on stick drop_in apply slap chuck whack pop throw_in throw pop_in chuck_on slap_in
  re-add save append with w/
verb put ; 加入 放进 放入 丢进 收进 收到 加进 加到 归到 扔进 扔到 存到 存进 塞进 塞到 丢到 归入 添加到 添进 放去 ; drop_it_into drop_it_in drop_this_into drop_this_in
  drop_them_into stick_it_in pop_it_in put_it_in put_it_into put_this_in put_this_into throw_it_in
verb overlay ; 叠加 叠个 叠上 叠 叠加一下 再叠 叠加上 放一张图 放一张图上 放在一张图 放在一张图上 放在同一张图 放在同一张图上 放同一张图 ; overlay superimpose
verb compare ; 对比一下 比较 比较一下 比一比 ; compare
verb want ; 要 要个 要一个 我要 我想要 想要 给我来个 please pls plz 来个 来一个 整 整一个 整个 弄个 弄 ; i_want i_need i'd_like i_would_like can_i_have
  can_i_get could_i_have could_i_get give_me get_me gimme give need want i'd_prefer i_prefer prefer i'd_rather_have
  i'd_rather_see i'd_love i'd_love_to_see please pls plz
verb see ; 来 用 看 看看 看一下 看下 瞧瞧 看一看 去看 去 ; see look_at have_a_look_at check_out view take_me_to
verb show ; 取消隐藏 显示 显示一下 查看 想看 想看看 我想看 我想看看 我要看 让我看看 给我看 给我看看 调出 调出来 调出来 叫出来 整出来 亮出来 放出来 显示出来 展示 弹出 切出 看到 找出来 放回来 恢复显示 展开 解除隐藏
  叫回来 打开显示 找 找出 识别 检测 重新出现 出现 亮 显示回来 识别下 识别出来 ; show bring bring_up display pull_up show_me load let_me_see use unhide call_up
  make_visible reveal make_visible_again find detect show_up unhide_the pop_up let_me_have ~visible
verb open ; 进入 进到 去到 点开 点进去 进 ; open launch
verb on ; 开启 开一下 启动 启用一下 打开 开 开个 ; turn_on switch_on enable activate
verb remove ; 只删 只删掉 只去掉 删 删掉 删了 删除 删去 删一下 去掉 去了 去除 移除 移出 移走 移掉 拿掉 拿走 拿下来 撤掉 撤 撤了 撤去 撤下 擦掉 擦了 擦 抹掉 干掉 收掉 踢出 踢了 踢掉 剔除 弄掉 取下 拿开
  去下 弄走 下掉 卸掉 砍掉 砍了 去调 取掉 拆掉 拆了 清走 取下来 拿了 弄没 去除掉 移了 作废 丢掉 甩掉 扔掉 干掉吧 清除掉 删光 撤下来 弄干净 ; remove only_remove only_delete
  remove_only delete_only delete drop lose kill get_rid_of get_rid erase take_away take_off take_out scrap ditch bin rub_out
  throw_out dump cut unload strip yank chuck_out take_it_down i'm_done_with pull knock_off ~can_go ~has_to_go ~have_to_go
  ~should_go ~must_go get_rid_of_it zap nuke trash discard remove_away clear_away i'm_finished_with i_am_finished_with
  done_with_the
verb needless ; 不要了 不想要了 不需要了 没用了 不用了 用不着了 不必了 没必要了 不需要 没必要 ; i_no_longer_need ~not_needed ~isn't_needed ~aren't_needed
  ~not_necessary ~unnecessary ~no_longer_needed ~is_no_longer_needed ~are_no_longer_needed i_don't_need don't_need
  i_don't_need_the no_need_for i_have_no_use_for
verb clear ; 清 清除 清掉 清了 清空 清理 清一清 清一下 清干净 全清 全清了 全清掉 清光 清空掉 ; clear wipe clean_up clear_off clear_out empty clean wipe_clean
verb off ; 关 关了 关掉 关闭 关上 关一下 不看了 全关 关起来 禁用 关了吧 停用 取消显示 不再显示 停止显示 ; close turn_off switch_off turn_of disable deactivate shut
  switch_it_off
verb hide ; 收起来 收起 隐藏 隐藏掉 隐藏起来 藏 藏起来 隐掉 隐起来 不显示 别显示了 不要显示 别显示 先藏 遮掉 不用显示 收 收一下 遮一下 隐了 隐去 藏一下 藏了 先收 隐身 不看 先不看 不可见 看不见 折叠 折叠起来
  隐藏着 不露出来 隐藏先 设成不可见 设为不可见 设成隐藏 设为隐藏 ; hide make_invisible hide_away don't_show do_not_show stop_showing collapse ~invisible
  ~not_visible
verb move ; 放到 挪到 移到 提高到 降到 调高到 调低到 上移到 下移到 拖到 挪 移 移动到 移动 提到 挪去 往上移到 往上抬到 往下移到 往下调到 往上调到 挪回 移回 调回到 排到 排在 排 ; move drag shift
  slide nudge drop
verb change ; 换成 换到 换为 换 换一下 换回 换回来 改成 改为 改到 改 改回 改用 切到 切 切一下 切换到 切换成 切换 切成 切回 切去 切换为 切换回 调到 调成 调为 调回 调 变成 变 设成 设为 设置为 设置成 设定为
  参数设成 参数改成 参数改为 周期改成 改设 染成 涂成 转成 转到 跳到 跳去 跳转到 跳回 回到 切回到 弄成 搞成 做成 换上 返回 拉到 换去 调整为 调整到 调整成 定位到 滚动到 返回到 转回 变回 改回去成 画成 显示成 绘制成 统一
  统一成 统一用 用回 滚到 替换成 替换为 换个 改一下 改一改 调一下 改去 切换去 跳回到 转换成 改造成 变换成 更换为 更换成 回 ; change switch swap convert turn_into go_to
  go_back_to back_to move_to swap_to change_to switch_to switch_over_to switch_back_to flip_to flip jump_to jump_back_to
  replace adjust tweak turn_it_into set_it_to take_it_to return_to take_me_back_to get_back_to let's_go_to scroll_to
  scroll_back_to zoom_in_to zoom_into zoom_to flip_the put_on put_it_on put_them_on zoom_out_to switch_me_to bring_it_to
  set_back_to reset_to flip_over_to swap_over_to swap_back_to go_with drop_down_to go_down_to step_down_to go_up_to move_up_to
  move_down_to step_up_to set_the make_the set_my make_my
verb set ; 分成 一分为 拆成 分 用 ; make set paint colour color turn put_it_on put_them_on split divide get put let's_do can_we_do do_it_in
verb draw ; 标成 标为 画 画个 画一个 拉个 画出 画出来 画上 标出 标出来 标一下 标上 标记 标记出来 标个 标 各画 划 划线 画一下 圈出 画线 划条线 拉一下 涂 改画在 画在 改画 拉条 拉根 来条 来根 加条线 ;
  draw mark mark_out mark_off plot sketch highlight trace shade shade_in
verb alert ; 通知 提醒 提醒我 提醒我一声 通知我 通知我一声 喊我 喊我一声 叫我 叫我一声 叫我一下 告诉我 告诉我一声 就告诉我 提示我 跟我讲 跟我说 跟我说一声 再通知我一声 提醒我一下 提醒一下我 提醒一下 通知一下 说一声
  吱一声 喊一声 叫一声 告知我 让我知道 报警 叫醒我 响一下 响铃 发消息 提醒下 通知下 喊一嗓子 响 告诉我一下 提个醒 报个警 知会我 发个提醒 发提醒 发个通知 发通知 发个消息 发条消息 发消息给我 发个提醒给我 推送 推送给我 捎个信
  说一下 说声 吱声 吱一下 提示一下 提示 ; alert_me notify_me let_me_know tell_me_when tell_me_if tell_me_once tell_me ping_me buzz_me warn_me
  remind_me i_get_a_ping shout give_me_a_shout message_me text_me give_me_a_heads_up lmk ping alert_if alert_when wake_me
  alrt_me i'd_like_to_know_if i'd_like_to_know_when i_want_to_know_if i_want_to_know_when give_me_an_alert alrt
  drop_me_a_message drop_me_a_line holler beep_me ring_me shout_at_me shout_if shout_when sound_an_alert wake_me_up
  wake_me_up_if wake_me_up_when inform_me let_me_hear sound_the_alarm give_me_a_ping give_me_a_nudge send_me_an_alert
  send_me_a_notification send_a_notification send_an_alert i_want_to_know i_want_an_alert heads_up_if heads_up_when notify
  notify_when
verb follow ; 关注 关注一下 收藏 收藏一下 标个星 收一下 追踪 追踪一下 加星 加星标 标星 标星号 加个星 打个星 点个星 收了 收藏下 关注下 ; follow star bookmark track add_a_star
  mark_with_a_star favourite favorite
verb guard ; 盯着 盯一下 盯着点 帮我盯着 盯住 盯 看着点 留意 留意一下 盯着看 盯上 ; watch keep_an_eye_on keep_watching
verb unfollow ; 不再关注 取消关注 取关 不追踪了 取消追踪 取消收藏 不关注了 ; unfollow stop_following stop_watching unstar unwatch stop_tracking
  take_the_star_off take_the_star_off_of remove_the_star_from
verb pause ; 暂停 暂停一下 停掉 停一下 停 停了 停用 停一停 先停 暂停掉 关掉一会 停止提醒 先关静音 先闭嘴 闭嘴 冻结 静音掉 ; pause hold suspend freeze put_on_hold
  stop_ringing shut_up quiet mute_it
verb mute ; 静音 免打扰 先静音 别响 别响了 别提醒了 别再提醒了 先别提醒 ; mute silence snooze stop_notifying_me stop_alerting_me stop_the_alerts
  stop_alerts stop_pinging_me do_not_disturb
verb resume ; 取消静音 取消暂停 恢复 继续 启用 重新生效 接着放 重新开启 重新启用 重新打开 恢复一下 ; resume unpause unmute continue carry_on reactivate restart
  turn_back_on switch_back_on re-enable reenable
verb start ; 开始 启动一下 ; start begin run
verb exit ; 退出 结束 离开 停止 ; exit leave end quit stop finish done_with get_out_of get_me_out_of
verb step ; 前进 往前走 往前进 往前推 快进 推进 往前走一步 走一步 再走 走一根 走个 ; step step_forward advance go_forward forward move_forward fast_forward skip
verb play ; 播放 开始播放 继续播放 继续放 自动播放 ; play carry_on_playing keep_playing play_it run_it
verb create ; 新建 新建一个 新建个 建 建个 建一个 建立 创建 创建一个 开个新 整个新 再新建一个 弄个新 新增 新增一个 ; create make_a make_me_a make_a_new create_a start_a
  set_up_a build_a
verb pin ; 置顶 置顶一下 排第一 排到第一 排到最前 ; pin
verb rename ; 重命名 改名 ; rename call
verb renameTo ; 重命名为 改名为 改名叫 改名成 更名为 改叫 改名叫做 重命名成 ;
verb undo ; 改回去 换回去 换回来 撤销 撤销掉 撤回 撤消 回退 还原 复原 改回来 恢复原样 收回 倒回去 退回上一步 变回去 弄回去 恢复原状 撤销一下 退回去 退回 撤 撤了 弄回来 找回来 还原一下 恢复到刚才 复原一下 还原回去
  恢复到之前 变回原来 恢复之前的样子 刚才那个不算 刚才的不算 不算数 当我没说 ; undo put_it_back take_that_back take_it_back revert roll_back undo_that undo_it
  undo_this roll_it_back put_that_back change_it_back restore ctrl_z switch_it_back bring_it_back take_back go_back_one_step
  undelete put_it_back_how_it_was put_it_back_the_way_it_was back_to_how_it_was back_to_the_way_it_was
  put_it_back_to_how_it_was put_everything_back go_back go_back_please
verb redo ; 重做 恢复撤销 再做一次 ; redo redo_it redo_that
verb cancel ; 取消 取消掉 取消了 ; cancel call_off
verb keep ; 还要 还需要 还用 留着 保留 留 留下 别动 不动 不要动 勿动 不用删 不变 不要变 别变 保持原样 保持不变 保持 留着就行 先别动 不用换 不用动 不用管 别碰 不要碰 不改 别改 不用改 留在那 还要用 还在用 还得用
  还得看 还要看 不用去掉 别丢 留一下 留一留 继续留着 接着用 要留 得留着 给我留着 ; keep leave_alone leave don't_touch do_not_touch don't_change ~can_stay ~stays
  ~stay ~as_they_are ~as_it_is ~as_is ~untouched ~alone ~should_stay ~is_fine ~are_fine ~can_remain ~remains i_still_need
  still_need i_need_to_keep hang_on_to hold_on_to
verb only ; 只留 只保留 就留 只剩 只留下 只留着 只要 ; only_keep keep_only leave_only just_keep only_leave keep_just just_leave
forbid remove ; 别删 先别删 先不删 不要删 先不要删 不删 别删掉 不要删除 别清 不要清 别去掉 不要关 别关 不关 先别关 不用关 别删了 不去 不用删 不去掉 ; don't_delete don't_remove
  don't_close don't_clear do_not_delete do_not_remove not_delete not_remove without_deleting without_removing
  no_need_to_remove
forbid hide ; 别隐藏 不要隐藏 不隐藏 ; don't_hide
forbid add ; 别加 不要加 不加 先别加 别加上 不要加上 先不加 不用加 ; don't_add without_adding do_not_add not_add
particle on ;  ; on back_on again_on up
particle back ;  ; back
particle off ;  ; off off_of gone away
particle out ; ; out_of out outta
not is ; 不是 并不是 ; isn't it's_not not_the
not want ; 不要 不带 不要带 别要 也不要 ; no without
not . ; 不再 别再 不要再 不 别 不用 不想 勿 甭 先别 不必 不需要 无需 没必要 无须 ; don't not never do_not none no_need_to
instead behind ; 而不是 代替 替掉 取代 替代 替换 ; instead_of rather_than
when . ; 如果 要是 等 的时候 时 时候 的话 等它 一旦 当 时候就 只要 ; if when once as_soon_as whenever in_case
except after ; 除了 除 ; except but_leave but_not everything_but all_but except_for apart_from other_than besides
except before ; 以外 之外 除外 外 外的 以外的 之外的 ; excepted aside
ask . ; 什么 啥 怎么 怎样 为什么 多少 哪 哪里 哪个 谁 几点 会不会 要不要 是不是 有没有 意思 如何 觉得 行不行 为何 干嘛 该不该 没 没有 了没 还没 ; what why how who which does is are
  did do should will good idea what's where was were has
ask tell ; 解释 说明 讲讲 讲解 说说 解释一下 说明一下 讲解一下 介绍一下 介绍 ; explain tell_me_how tell_me_what tell_me_why tell_me_about describe
  walk_me_through talk_me_through
ask ? ; 吗 呢 嘛 么 ;
can . ; 可以 能 能不能 可不可以 能否 可否 行吗 可以吗 好吗 能帮我 可以帮我 ; can_you could_you would_you can_i can_we could_i could_we would_you_mind
  will_you may_i
remark . ; 太乱 太乱了 太多 太多了 太小 太小了 太花 太花了 太挤了 看不清 看不清楚 碍事 挡住了 烦 好烦 烦人 没用 没什么用 用不上 用不上了 不好看 太丑 太丑了 太刺眼 刺眼 太亮了 太暗了 截图前 开会 开会中 在开会
  开会呢 眼睛疼 眼睛累 看腻了 太细 太细了 太粗 太粗了 太淡 太淡了 太浅 太深 太暗 太亮 太大了 太大 看着累 看着烦 占地方 太占地方 不好看了 太空 太空了 看着舒服 太慢 太慢了 太快 太快了 录屏 录屏了 噪音太多 太吵 太吵了
  睡觉了 我睡了 睡了 随缘 要睡了 挡住 挡住K线 挡住K线了 还是原来的好 还是之前的好 还是以前的好 还是原来好看 还是刚才的好 吵死了 吵死 烦死了 太烦了 好吵 丑死了 卡死了 ; too_noisy too_many
  too_cluttered too_busy too_messy too_bright too_dark too_small cluttered is_ugly ugly they_disturb in_the_way are_in_the_way
  is_in_the_way they're_in_the_way it's_in_the_way annoying distracting my_eyes_hurt i_never_use i_never_use_it
  i_never_use_them i_don't_use i_don't_use_it it's_too_noisy it's_too_bright i'm_in_a_meeting in_a_meeting is_annoying
  too_thin too_thick too_light too_faint too_big too_large takes_up_too_much_space too_slow too_fast i'm_going_to_sleep
  i'm_off_to_bed i_liked_the_old_one_better i_liked_the_old_one i_liked_it_better_before i_liked_it_before
  it_was_better_before
remark see ; 看清 看清楚 看清楚点 想看清 我想看清 想看清楚 我想看清楚 看得清 看得清楚 看得清楚点 看得更清楚 看得更清楚点 这样看清楚点 方便看 好看清 好看清楚 这样看着清楚 看着清楚点 这样看K线清楚点 这样看K线清楚
  看K线清楚点 看K线更清楚 ; so_i_can_see so_that_i_can_see so_i_see so_that_i_see so_we_can_see so_i_can_see_more so_i_can_see_better
  so_i_can_see_more_clearly to_see_better see_better see_more_clearly better more_clearly
agents . ; 你画的 你标的 你加的 程序画的 AI画的 你标出来的 你画出来的 你标注的 ; your yours you_drew you_made you_added you_put you_marked you_have_drawn
  you've_drawn you_have_made you've_made you_just_drew what_you_drew what_you_marked everything_you_drew
strange . ; 以后 之后 以前 之前 刚才 上次 每次 每天 每周 到时 明天 还是 自动 一半 买 卖 用不上 错了 画错 放量 缩量 爆量 好还是 没用的 不用的 重复的 旧的 过期的 多余的 最新的提醒 清空通知 清除通知 清掉通知
  通知清空 清空所有通知 清空消息 价格线 现价线 最新价线 昨收线 持仓线 ; after unless before until later tomorrow log_in log_out log_off earlier maybe
  automatically while there great more like plan price_target broker trade short shirt stock_market stocks chat shot snow
  alter in_a_grid into_a_grid bands band on_top_of on_top_of_it on_top_of_that useless old expired duplicate duplicated unused
  outdated clear_notifications clear_my_notifications clear_all_notifications clear_the_notifications
  clear_all_my_notifications price_line price_lines last_price_line
timeframe intraday ; 分时 分时图 分时线 分时走势 ; intraday intraday_view intraday_chart
timeframe #m ; #分钟 #分 #分K #分钟线 #分钟图 #分K线 #分钟K线 #分钟的 #分钟K #分线 #分图 #分钟级别 #分钟一根 #分钟一根的 ; #m #min #mins #minute #minutes #_m #_min
  #_mins #_minute #_minutes #-minute #-min #m_chart #min_chart #_minute_chart #-minute_chart #_min_chart #_minute_candles
  #_minute_bars #-minute_candles #m_candles
timeframe #H ; #小时 #小时线 #小时图 #小时K线 #小时K #小时的 #个小时 #小时级别 #小时一根 #小时一根的 ; #h #hr #hrs #hour #hours #_h #_hr #_hour #_hours #-hour
  #-hr #h_chart #hr_chart #_hour_chart #-hour_chart #_hr_chart #_hour_candles #_hour_bars #-hour_candles #h_candles
timeframe 1h ; 小时线 小时图 小时K 小时K线 ; hourly hourly_chart hourly_bars hourly_candles
timeframe 30m ; 半小时 半小时线 半小时图 ; half_hourly half_hour half-hour half-hourly
timeframe 1d ; 日线 日K 日K线 日图 日线图 日级别 日线级别 天图 日的 天K线 一天一根 一天一根的 日线上 ; daily 1d day_chart daily_chart daily_bars daily_candles
  one_day 1_day_candle 1_day_candles 1_day_chart 1_day_bars day_candles dailies daily_view one_day_chart 1-day 1-day_chart
timeframe 1w ; 周线 周K 周K线 周图 周先 周线图 周的 周线级别 周级别 一周一根 一周一根的 一个礼拜一根的 周线上 ; weekly 1w 1wk week_chart weekly_chart weekly_bars
  weekly_candles wekly weekly_view weeklies 1-week 1-week_chart one_week_chart
timeframe 1mo ; 月线 月K 月K线 月图 月线图 月线级别 月级别 一个月一根 一个月一根的 月线上 ; monthly 1mo month_chart monthly_chart monthly_bars
  monthly_candles monthly_view 1-month 1-month_chart one_month_chart
timeframe 1q ; 季K 季线图 季K线 ; quarterly quarterly_chart
timeframe 1y ; 年K 年线图 年K线 ; yearly yearly_chart annual_chart
timeframe longer ; 大一级 高一级 大一级别 更大的周期 大周期 更长的周期 长一点的周期 大一点的周期 下一个周期 大一级的周期 升一级 升一个级别 大一个级别 高一个级别 周期放大一级 周期调大一点 周期大一点 周期调大
  周期再大一点 周期放大 大点的周期 长点的周期 更大周期 ; higher_timeframe next_higher_timeframe longer_timeframe bigger_timeframe bigger_time_frame
  one_timeframe_up next_timeframe longer_time_frame higher_time_frame one_timeframe_higher timeframe_higher up_a_timeframe
  up_one_timeframe
timeframe shorter ; 小一级 低一级 更小的周期 小周期 更短的周期 短一点的周期 小一点的周期 上一个周期 小一级的周期 降一级 降一个级别 小一个级别 降低一级 低一个级别 周期缩小一级 周期调小一点 周期小一点 周期调小
  周期再小一点 周期缩小 小点的周期 短点的周期 更小周期 ; lower_timeframe shorter_timeframe smaller_timeframe smaller_time_frame one_timeframe_down
  previous_timeframe shorter_time_frame lower_time_frame one_timeframe_lower timeframe_lower down_a_timeframe
  down_one_timeframe
timeframe 1q ; 季线 ;
timeframe #D ; #天K线 #天K #日K线 #日K #天图 ; #day_chart #day_candles #day_bars #d_chart
timeframe #W ; #周K线 #周K ; #week_chart #week_candles #week_bars
type candle ; 蜡烛图 K线图 实心K线 普通K线 阴阳烛 普通蜡烛图 普通蜡烛 K棒图 实心蜡烛图 普通的K线 一般K线 一般的K线 正常K线 正常的K线 普通的蜡烛 普通的蜡烛图 一般的蜡烛图 正常的蜡烛图 ; candlesticks
  candlestick solid_candles candlestick_chart candle_chart normal_candles regular_candles normal_candlesticks standard_candles
  regular_candlesticks ordinary_candles plain_candles default_candles candle_charts candlestick_charts
type candles ; K线 K棒 蜡烛 k线 阴阳线 ; candles candle
type hollow ; 空心K线 空心 空心蜡烛 空心蜡烛图 空心K 空心K棒 空心K线图 ; hollow_candles hollow hollow_candlesticks hollow_candle unfilled_candles
type line ; 折线图 折线 收盘价线 线图 收盘价连线 收盘线 线形图 曲线图 变成线 收盘价折线 折线走势图 换成线 改成线 切成线 ; line_chart simple_line simple_line_chart
  a_line_chart line_graph line_view as_a_line to_a_line into_a_line a_simple_line line_charts it_a_line it_a_line_chart
type heikinashi ; 平均K线 平均K 平均K线图 平均K棒 平均蜡烛图 HA蜡烛 ; heikin_ashi heikinashi heiken_ashi hiekin_ashi heikin-ashi heikin
  heikin_ashi_candles heiken ha_candles
type markers ; 带标记的折线图 带圆点的线图 带圆点的折线图 ; line_with_markers line_with_dots
type area ; 面积图 山形图 山峰图 面积 面积图表 填充图 ; area_chart area mountain_chart area_graph area_charts
type ohlc ; 美国线 竹节图 美国线图 棒线图 竹节线 bar图 ; bar_chart ohlc_bars ohlc ohlc_chart american_bars bar_charts
type bars ; ; bars
type renko ; 砖形图 砖块图 砖图 砖型图 ; renko renko_chart renko_bricks
type kagi ; 卡吉图 ; kagi kagi_chart
type point_figure ; 点数图 圈叉图 OX图 ; point_and_figure point_&_figure p&f point_and_figure_chart
type range ; 区间图 等幅K线 range_bar ; range_bars range_bar
type line_break ; 新价线 三线反转图 新三价线 新价线图 新三价线图 ; line_break three_line_break
type baseline ; 基线图 基准线 基准线图 ; baseline baseline_chart
type step ; 阶梯线 阶梯图 ; step_line step_chart
type volume_candle ; 成交量K线 等量K线 成交量蜡烛图 量价蜡烛图 ; volume_candles
type column ; 柱状图 柱形图 ; column_chart columns
type high_low ; 高低图 ; high_low_chart high-low_chart high_low_bars high-low_bars
scale log ; 对数坐标 对数 对数轴 对数刻度 对数坐标轴 对数图 对数座标 对数的 log坐标 log刻度 对数价格轴 价格轴对数 取对数 对数显示 对数的坐标 ; log_scale log logarithmic
  logarithmic_scale on_a_log_scale log_axis log_chart log_view log_price_axis logarithmic_axis logarithmic_price_axis
  log_scaling log_price_scale
scale percent ; 百分比坐标 百分比 百分比轴 百分比刻度 百分比座标 涨跌幅坐标 百分比的 ; percent_scale percentage_scale percent percentage percentage_axis
  percent_axis
scale linear ; 普通坐标 线性坐标 普通刻度 算术坐标 普通座标 线性 线性刻度 普通的坐标 普通坐标轴 等差坐标 一般座标 普通的刻度 ; linear_scale normal_scale linear regular_scale
  arithmetic_scale
theme light ; 亮色 浅色 亮色主题 浅色主题 白色主题 亮点 白底 浅色背景 白色背景 亮色背景 日间模式 白天模式 背景白色 浅色模式 亮色模式 白色模式 白天主题 亮一点 亮一点的 浅一点 亮一些 浅一点的 白色皮肤 浅色皮肤
  亮色皮肤 背景换成白色 背景改成白色 背景变白 背景变成白色 背景换成浅色 背景调成白色 界面变亮 ; light_theme light_mode light white_theme day_mode bright_mode
  white_background bright_theme lights_on make_the_background_white make_the_background_light background_white
theme dark ; 深色 暗色 深色主题 暗色主题 黑色主题 夜间模式 深色背景 黑底 黑色背景 深色模式 暗黑模式 暗色背景 黑暗模式 暗色模式 黑夜模式 夜间主题 黑色模式 暗一点 暗点 深一点 黑一点 暗一些 黑色皮肤 深色皮肤 暗色皮肤
  背景换成黑色 背景改成黑色 背景变黑 背景变成黑色 背景换成深色 背景调成黑色 背景弄黑 界面变暗 ; dark_theme dark_mode dark night_mode dark_background black_theme
  black_background night_theme darkmode dark-mode turn_the_lights_off lights_off lights_out make_the_background_black
  make_the_background_dark background_black
colors green_up ; 绿涨红跌 涨绿跌红 红跌绿涨 跌红涨绿 ; green_up green_up_red_down green_for_up red_for_down green_up_and_red_down
  green_for_up_and_red_for_down
colors red_up ; 红涨绿跌 涨红跌绿 绿跌红涨 跌绿涨红 ; red_up red_up_green_down red_for_up green_for_down red_up_and_green_down
  red_for_up_and_green_for_down
colors swapped ; 红绿对调 红绿互换 红绿颜色对调 涨跌颜色对调 涨跌颜色互换 红绿反过来 涨跌颜色反过来 红绿颜色互换 红绿换一下 红绿换过来 红绿颠倒 红绿反一下 ; swap_red_and_green
  swap_the_candle_colors swap_the_candle_colours reverse_the_candle_colors swap_the_red_and_green swap_red_and_green_around
  switch_red_and_green swap_the_colors_of_the_candles
direction up ; 涨 上涨 阳线 上涨的K线 上涨的K棒 涨的 阳线颜色 上涨K线 涨的K线 上涨蜡烛 阳K ; rising_prices rising_candles up_candles rising candles_up
  rising_bars up_bars bullish_candles green_candles up_candle
direction down ; 跌 下跌 阴线 下跌的K线 下跌的K棒 跌的 下跌K线 跌的K线 阴线颜色 下跌蜡烛 阴K ; falling_prices falling_candles down_candles falling
  falling_bars down_bars bearish_candles down_candle
grid 1x1 ; 1x1 单图 一张图 一个图 #张图就好 单个图 单屏 一格 只看一张图 取消分屏 取消分割 退出分屏 不分屏 不要分屏 1行1列 一行一列 1x1布局 1乘1 只留一个图 只留一张图 只保留一个图 只要一个图 留一个图就行 ;
  single_chart one_chart 1_chart just_one_chart unsplit unsplit_the_screen no_split 1x1 1_by_1 1x1_grid 1x1_layout 1_by_1_grid
  1_by_1_layout
grid 1x2 ; 1x2 左右两个 两格 两图 双图 分屏 左右两个图 左右两张图 左右分屏 双屏 二分屏 两分屏 两个窗口 左右两格 1行2列 一行二列 1x2布局 1乘2 分成两个 分两个 分成两格 ; split_screen
  split_the_screen splitscreen split_view 2x1_layout split_the_chart 1x2 1_by_2 1x2_grid 1x2_layout 1_by_2_grid 1_by_2_layout
  split_the_screen_in_two split_in_two split_in_half split_it_in_two split_the_chart_in_two two_charts
grid #charts ; #个图 #张图 #图 #格 #个图表 #张图表 #画面 #个窗口 #分屏 #宫格 #个K线图 #屏 #个视窗 #个画面 #张 #个屏 #块图 #个K线 ; #_charts #_chart_view
  #-chart_layout #_chart_layout #_panes #_chrts #_windows #_chart_grid #_graphs #-chart_view #_chart_windows #_views #_screens
  #-way_split
grid 2x1 ; 2x1 上下两个 上下两个图 上下两张图 上下分屏 上下两格 上下并排 上下排列 2行1列 二行一列 2x1布局 2乘1 ; stacked_charts one_above_the_other 2x1
  top_and_bottom 2_by_1 2x1_grid 2x1_layout 2_by_1_grid 2_by_1_layout
grid 2x2 ; 四宫格 田字格 一分为四 两行两列 2行2列 二行二列 2x2 2x2布局 2乘2 分成四个 分四个 分成四格 ; 2x2 four_way_split 2x2_grid 2_by_2 2x2_layout 2_by_2_grid
  2_by_2_layout split_it_in_four split_in_four split_into_four in_four
grid 3x3 ; 九宫格 3x3 3行3列 三行三列 3x3布局 3乘3 ; 3x3 3_by_3 3x3_grid 3x3_layout 3_by_3_grid 3_by_3_layout
grid 2x3 ; 六宫格 2行3列 两行三列 2x3 二行三列 2x3布局 2乘3 ; 2x3 2_by_3 2x3_grid 2x3_layout 2_by_3_grid 2_by_3_layout
grid 1x3 ; 一行三个 三个并排 一排三个 1x3 1行3列 一行三列 1x3布局 1乘3 ; 1x3 three_charts_in_a_row 1_by_3 1x3_grid 1x3_layout 1_by_3_grid
  1_by_3_layout
grid 3x1 ; 3x1 3行1列 三行一列 3x1布局 3乘1 ; 3x1 3_by_1 3x1_grid 3x1_layout 3_by_1_grid 3_by_1_layout
grid 3x2 ; 3x2 3行2列 三行二列 3x2布局 3乘2 ; 3x2 3_by_2 3x2_grid 3x2_layout 3_by_2_grid 3_by_2_layout
grid more ; 再加一个图 再加个图 加一个图 加个图 多一个图 新增一个图 再开一个图 再开个图 添加一个图表 再加一张图 加一张图 多开一个图 多开个图 再来一张图 再开一张图 另开一个图 再开一个 加第二个图 再加第二个图 再开个窗口
  再开一个窗口 多开一个窗口 再加个窗口 新开一个图 新开个图 再弄个图 再来个图 加多一个图 开一个新图 开个新图 再添一个图 ; another_chart a_second_chart one_more_chart a_new_chart
  an_extra_chart open_a_second_chart second_chart_too add_a_second_chart a_third_chart add_a_third_chart open_another_chart
  add_another_chart extra_chart one_more_window another_window another_pane a_new_chart_window a_fresh_chart open_a_new_chart
grid next ; 旁边 旁边再开一个 旁边再开一个图 旁边开一个图 旁边再加一个 旁边加个图 隔壁 ; next_to_this next_to_this_one next_to_this_chart next_to_it
  beside_this_one beside_this_chart beside_it alongside alongside_this_one below_this_chart below_this_one under_this_chart
  under_this_one beside_that alongside_it alongside_this_chart alongside_this alongside_the_chart
view in ; 放大 放大一点 图放大 拉近 拉近一点 放大点 放大一些 放大看 ; zoom_in zoom closer zoom_in_closer zoom_in_more get_closer enlarge magnify bigger
  make_it_bigger make_the_chart_bigger blow_up
view out ; 缩小 缩小一点 拉远 拉远一点 缩小点 缩小一些 更多历史 更多的历史 看更多历史 看更多 ; zoom_out zoom_out_more zoom_back_out make_it_smaller
  make_the_chart_smaller more_history more_of_the_history further_back show_more
view newest ; 最新 最新的K线 最新K线 最新的 最新那根 最新行情 最新一根 最新价 最右边的K线 最新的K棒 最新位置 现在的K线 拖到最右边 拉到最右边 移到最右边 滚到最右边 最右侧 最右端 ; latest_bar
  latest_candle latest_bars latest newest_bar newest_candle the_latest most_recent_bar most_recent_candle latest_price
  current_bar latest_candles newest latest_data the_latest_bar the_latest_candle the_newest_bar the_newest_candle today
  reset_the_zoom reset_zoom reset_the_view scroll_to_the_end scroll_to_the_right the_right_end the_far_right
volume . ; 成交量 量能 交易量 量柱 成交量柱 成交量副图 成交量图 成交量柱子 成交量那栏 成交量栏 vol 成交量那一栏 ; volume volume_bars volume_pane volumes volume_chart
  trading_volume vol
switch volumeMaEnabled ; 成交量均线 量均线 均量线 成交量的均线 ; volume_average volume_ma average_volume volume_moving_average
  average_of_the_volume moving_average_of_volume average_on_the_volume
switch showGrid ; 网格 网格线 格线 格子 背景网格 格子线 背景格线 网格背景 背景线 背景的线 ; grid gridlines grid_lines background_grid background_lines
  lines_in_the_background
switch showHighLowMarks ; 高低点标记 高低点 最高最低标记 最高最低价 最高最低价标记 高低价标记 高低价 最高最低点 ; high_low_marks high/low_marks high_and_low_marks
  high_low_labels high_and_low_labels high_and_low_markers high/low_labels
switch showCrosshair ; 十字线 十字光标 十字游标 十字 ; crosshair crosshairs cross_hair cross_hairs
switch showChartWatermark ; 水印 浮水印 背景水印 ; watermark water_mark
switch showGapMarks ; 缺口标记 跳空缺口 缺口 跳空 ; gap_marks gaps gap_markers price_gaps
switch showLabels ; 价格标签 价格标签线 标签 ; price_labels price_label labels
switch showCrosshairInfoPanel ; 信息框 数据框 信息面板 数据面板 ; info_panel info_box data_box
switch invertScale ; 倒过来 颠倒 反转坐标 坐标反转 上下颠倒 翻转坐标 价格轴反转 反转价格轴 坐标轴反转 反转坐标轴 图倒过来 ; upside_down inverted_scale invert_the_scale
  invert_scale invert_the_chart flip_the_chart invert_the_price_axis invert_the_axis inverted
switch showDragonMarks ; 龙虎榜标记 龙虎榜小标 ; dragon-tiger_marks dragon_tiger_marks
panel news ; 新闻 新闻面板 资讯 快讯 新闻栏 新闻页面 资讯面板 新闻列表 ; news news_panel headlines news_feed news_tab latest_news
panel review ; 复盘 复盘面板 每日复盘 复盘页面 复盘页 ; review review_panel daily_review review_page
panel alerts ; 提醒面板 提醒列表 警报中心 提醒栏 预警列表 预警面板 提醒中心 警示列表 ; alerts_panel alert_list alerts_list alert_panel alerts_tab list_of_alerts
panel watchlist ; 自选股面板 自选面板 自选股列表 自选列表 自选栏 自选股清单 自选清单 自选页面 ; watchlist_panel watchlist_tab
panel dragon ; 龙虎榜 龙虎榜面板 ; dragon-tiger_list dragon_tiger_list dragon_tiger
panel orderflow ; 订单流 盘口 五档 订单流面板 买卖盘 盘口面板 五档报价 成交明细 逐笔成交 逐笔 成交明细列表 分笔 挂单 ; order_flow order_book market_depth orderbook
  order_book_panel depth time_and_sales tape order_flow_panel level_2 bids_and_asks
panel auction ; 排行榜 涨幅榜 跌幅榜 涨跌幅排行 排行 ; rankings top_gainers gainers
panel script_editor ; 脚本编辑器 脚本工作室 ; script_editor script_studio code_editor
panel education ; 课程 学习中心 教学 教程 教学页面 课程页 ; lessons learning_center learning_centre courses tutorials lesson academy
analysis CHANLUN ; 缠论 缠论分析 缠中说禅 缠论画线 ; chanlun chan_lun chan_theory chan
analysis SMC ; 聪明钱 聪明钱概念 ; smart_money smc smart_money_concepts
analysis DOW_THEORY ; 道氏理论 道氏 ; dow_theory
analysis PATTERNS ; 形态 形态识别 型态识别 K线形态 型态辨识 形态分析 型态 型态分析 K线形态识别 K线型态 经典形态 ; patterns pattern_recognition chart_patterns
  candlestick_patterns candle_patterns pattern_detection
analysis RESONANCE ; 共振 共振分析 ; resonance
analysis DIVERGENCE_PANEL ; 背离 背离分析 背离面板 背离检测 MACD背离 RSI背离 KDJ背离 背离信号 背离提示 KDJ的背离 MACD的背离 RSI的背离 隐藏背离 顶底背离 ; divergence
  divergences divergence_panel macd_divergence rsi_divergence macd_divergences rsi_divergences divergence_lines
analysis VOLUME_PROFILE ; 成交量分布 分价量 分价量图 ; volume_profile volume_by_price
analysis WYCKOFF ; 威科夫 威科夫分析 威可夫 威科夫理论 ; wyckoff wyckoff_phases
analysis MAIN_FORCE ; 主力行为 主力分析 ; main_force
hidden . ; 隐藏的 隐藏掉的 藏起来的 藏着的 之前隐藏的 刚才隐藏的 隐藏着的 藏的 刚隐藏的 ; hidden the_hidden
analysisPart CHANLUN ; 中枢 笔 线段 买卖点 分型 背驰 顶底分型 一买二买三买 笔和线段 笔和中枢 段 ; strokes pivot_zones buy_and_sell_points fractals buy_points
  sell_points
analysisPart WYCKOFF ; 吸筹 派发 吸筹派发阶段 吸筹阶段 派发阶段 威科夫阶段 ; accumulation distribution phases wyckoff_phase
analysisPart PATTERNS ; 十字星 锤子线 吞没 吞没形态 头肩顶 头肩底 双底 双顶 W底 旗形 三角形 晨星 头肩 杯柄 杯柄形态 孕线 三角形态 楔形 双针探底 早晨之星 黄昏之星 锤子 十字星形态 ; dojis doji
  hammers engulfing engulfing_candles head_and_shoulders double_bottoms double_tops triangles flags cup_and_handle triangle
  hammer wedge wedges harami morning_star evening_star double_bottom double_top pennants
word analysis ; 分析 理论 结构 标注 标记 记号 ; analysis theory labels marks
drawing horizontalLine ; 水平线 横线 条横线 条水平线 一条水平线 一条横线 横线条 水平直线 条水平的线 平线 条平线 ; horizontal_line horizontal_lines price_line hline
  horizontal horizontals level straight_line flat_line a_horizontal
drawing line ; 线 条线 一根线 直线 一条线 根线 线条 条直线 一条直线 ; line lines price_lines
drawing trendLine ; 趋势线 条趋势线 一条趋势线 斜线 下降趋势线 上升趋势线 下降线 上升线 压力趋势线 支撑趋势线 ; trend_line trendline trend_lines trendlines trend-line
  downtrend_line uptrend_line down_trend_line up_trend_line downtrend_lines uptrend_lines trend-lines
drawing fibonacci ; 斐波那契 斐波 黄金分割 斐波那契回撤 费波那契 黄金分割线 斐波那契线 斐波那契回调 斐波那契回撤线 费波南希 费氏 斐波纳契 ; fib fibonacci fib_retracement
  fibonacci_retracement fib_levels fibs fibonacci_levels fib_retracements fibonacci_retracements fibo retracement
drawing rectangle ; 框 框出 框出来 框起来 框住 矩形 方框 框框 区间 箱体 长方形 方块 区域 框 个框 一个框 画个框 这个区域 ; box rectangle boxes rectangles zone zones
  the_area area_between the_zone
drawing verticalLine ; 竖线 垂直线 ; vertical_line vertical_lines
drawing arrow ; 箭头 ; arrow arrows
drawing parallelChannel ; 平行通道 通道 通道线 ; channel parallel_channel
drawing ray ; 射线 ; ray rays
drawings . ; 画线 我画的线 画的线 绘图 画的 我画的 画的东西 画的那些线 图形 我的画线 所有线 线条们 画过的线 所有画线 划线 手画的线 手绘的线 标注 涂鸦 画的所有线 画的线条 自己画的线 画图 画的图 ; drawings
  drawing my_lines these_lines the_lines all_lines my_marks chart_drawings markings scribbles drawn_lines lines_i_drew
  everything_i_drew my_drawings all_the_lines annotations lines_i_made lines_i_made_myself lines_i've_drawn stuff_i_drew
  things_i_drew everything_drawn scribblings marks every_mark all_marks
levels . ; 支撑压力 支撑阻力 关键位 关键价位 支撑位和压力位 支撑和压力 压力支撑 支撑压力位 支撑阻力位 关键位置 关键点位 支撑位和阻力位 支撑和阻力 支撑压力线 重要价位 压力位和支撑位 支撑线和压力线 支撑位压力位 ;
  support_and_resistance key_levels support/resistance levels s/r support_and_resistance_levels s&r important_levels
  resistance_and_support support_&_resistance support_resistance
levels support ; 支撑 支撑位 支撑线 支撑价位 ; support support_level support_levels support_line
levels resistance ; 压力 压力位 阻力 阻力位 压力线 阻力线 ; resistance resistance_level resistance_levels resistance_line
alerts one ;  ; alert price_alert alarm reminder notification
alerts . ; 的通知 提醒 预警 警报 警示 报警 到价警示 到价提醒 价格提醒 价格预警 到价 闹钟 到价通知 价格警示 提醒线 预警线 提醒价 预警价 提醒价格 ; alerts price_alerts alarms reminders
  notifications
watchlist . ; 自选 自选股 自选里 自选里头 观察列表 观察名单 列表 自选单 观察清单 自选股里 自选名单 关注列表 收藏夹 收藏 关注 我的自选 自选股名单 自选的 自选股列表里 自选列表里 自选里的 自选股的 存自选 自选列表
  自选清单 自选股列表 自选股清单 ; watchlist watch_list my_list list my_watchlist on_my_watchlist on_the_list on_my_list on_the_watchlist
  favorites favourites favs watch-list my_watch_list the_list my_favorites my_favourites favourites_list favorites_list
  star_list
group new ; 新分组 新组 新的分组 新的组 新群组 ; new_group new_watchlist_group
group in ; 组里 分组里 群组里 组里面 分组里面 小组里 ;
group . ; 分组 组 群组 自选分组 自选组 组合 自选清单分组 小组 那组 那个组 这组 那个分组 那个群组 ; group watchlist_group groups folder
position first ; 第一 第一个 最前 最前面 最上面 第一位 最顶上 顶部 最上方 首位 最上 ; first to_the_top at_the_top to_the_front on_top top first_place
  to_top
position last ; 最后面 最后一个 最下面 末尾 最后一位 最后 最底下 底部 最末 最下方 最下 ; last to_the_bottom at_the_bottom to_the_end bottom
replay . ; 回放 复盘回放 K线回放 历史回放 重播 回放模式 复盘模式 历史重播 K线重播 行情回放 ; replay bar_replay the_replay replay_mode replaying playback
  market_replay
speed . ; 速度 回放速度 播放速度 倍速 重播速度 ; speed replay_speed playback_speed
speed #x ; #倍 #倍速 两倍速 ; #x #_times #_times_speed #x_speed
speed 2 ; 双倍速 ; double_speed twice_the_speed twice_as_fast
degree faster ; 快一点 快点 快些 加快 加快一点 快一些 再快点 再快一点 加速 快 ; faster speed_up quicker speed_it_up a_bit_faster
degree slower ; 慢一点 慢点 慢些 放慢 放慢一点 慢一些 再慢点 再慢一点 减速 慢 ; slower slow_down slow_it_down a_bit_slower
nextBar . ; 下一根 再来一根 下一根K线 下一根K棒 ; next_bar next_candle one_more_bar
undo last ; 上一步 刚才那步 刚才的操作 上一步操作 上一个操作 刚才那个操作 刚才的修改 刚刚的操作 上个动作 刚才的 刚刚的 ; last_step last_change the_last_thing_you_did
  what_you_did last_action the_last_one what_you_just_did the_last_thing last_edit
undo all ; 全部改动 所有改动 所有操作 ; everything_you_did all_changes everything_you_just_did all_of_that
indicators . ; 指标 技术指标 指标线 所有指标 这些指标 ; indicators studies technicals technical_indicators all_indicators these_indicators
  those_indicators every_indicator each_indicator every_single_indicator all_the_indicators
word indicator ;  ; indicator study
chart . ; 图 图表 图里 图上 从图上 图表上 图中 窗口 画面 图形上 走势图 屏幕 主图表 图表窗口 视图 界面 ; chart charts from_the_chart from_my_chart on_the_chart
  to_the_chart to_this_chart on_my_chart to_my_chart on_this_chart in_the_chart graph window pane graphs
rest . ; 其他 其他的 其它 其它的 别的 剩下的 其余 其余的 剩余的 其他几条 其他所有 其他全部 剩下 其他都 ; rest the_rest others the_others everything_else all_others
  all_the_others all_the_rest anything_else other
newCharts . ; 新图表 新图 新开的图 新建的图 新开图 新的图表 以后新图 以后新开的图 新打开的图 新图表默认 默认图表 以后的图 默认图表类型 默认 预设 默认的图表类型 ; new_charts new_chart
  default_chart_type default_chart by_default future_charts the_default default
period . ; 参数 周期 期数 周期参数 天数 参数值 ; period periods length settings parameters params parameter setting
all . ; 全部 所有 所有的 全都 统统 全 一律 都 全部都 所有这些 一起 通通 全数 全给我 ; all everything every all_of_them all_my all_the every_single all_of
  all_of_my all_of_the completely both_of_those
both . ; 两个都 两张都 两条都 ;
some . ; 一条 一个 一根 两条 两个 几条 几个 一点 条 根 三条 三个 三根 四条 四个 五条 ; one some two_of two three a_few
it shown ; 这只 当前这只 这只股票 这支 这档 这只股 此股 该股 当前股票 这档股票 这支股票 这家 这只票 这个股 这个股票 这个币 ; this_stock this_ticker this_symbol
  this_instrument this_one this_company this_coin current_symbol current_stock the_current_stock the_current_symbol
  current_ticker current_instrument
it them ; 它们 这些 那些 这几条 那几条 这几个 那几个 ; them these those all_of_these all_of_those
it its ; 它的 ; its
it . ; 那两条 那两个 这根 它 这个 那个 这条 那条 那根 刚才那个 刚才那条 刚刚那个 刚刚那条 刚才加的那个 刚加的那个 这 ; it this that that_one the_one_i_just_added it's
  the_one_i_just_set the_one_i_just_made the_one_you_just_added
into . ; 进去 里面 到里面 进里面 到那里面 ; in_it to_it into_it in_there in_that_group to_that_group to_the_group into_that_group
pane main ; 主图 主图上 主图上的 ; main_pane main_chart on_the_price on_the_price_chart
pane sub ; 副图 副图里 副图上 副图的 下面的副图 下面 底部 最下面 下方 下面再 底下 下面那些 下面的 底下的 底下那些 下方的 ; sub_pane subchart separate_pane lower_pane below
  underneath under_the_price below_the_price at_the_bottom under_the_chart below_the_chart in_a_sub_pane in_a_subpane
  the_lower bottom_pane to_the_bottom
place right ; 右边 右边那张 右图 右侧 右边的图 右边那张图 最右边的图 最右边 右边图上 右边的图上 右边图 右边那个图 右边那个 右侧图表 右侧的图 右面 右边的 右面的图 ; right_one right_chart
  the_right_one right on_the_right on_the_right_chart to_the_right right_side right-hand_chart right_hand_chart
  on_the_right_side right_window right-hand right_pane
place left ; 左边 左边这张 左图 左侧 左边的图 最左边 左边那张图 左边图 左边那个图 左边那个 左侧图表 左侧的图 左面 左边的 左边图上 左边的图上 ; left_one left_chart left on_the_left
  on_the_left_chart to_the_left left_side left-hand_chart left_hand_chart on_the_left_side left_window left-hand left_pane
place top ; 上面的图 上图 上方的图 上面那张图 ; top_chart upper_chart
place bottom ; 下面的图 下图 下方的图 下面那张图 ; bottom_chart lower_chart
place other ; 另一张图 另一张 另一个图 另外一张图 另一个 另外一个图 另一边 其他图 其他的图 别的图 其它图 其他图表 旁边那个图 另一个图表 ; other_chart the_other_chart other_one
  the_other_one other_charts the_other_charts other_window the_other_window
place 1 ; 第一张图 第一个图 第一张 ; first_chart chart_1 chart_one
place 2 ; 第二张图 第二张 第二个图 ; second_chart second_one chart_2 chart_two
place 3 ; 第三张图 第三个图 第三张 ; third_chart chart_3
place 4 ; 第四张图 第四个图 第四张 ; fourth_chart chart_4
place all ; 两边 两张图都 两个图都 两张图 两个图都切 每张图 所有图 所有图上 所有图上的 所有图表上 所有图表上的 所有图表 两张图上 每个图 全部图表 两个图表都 两个图上 两边的图 两边都 左右两边 ; both_charts
  both every_chart all_charts on_every_chart on_both_charts on_both all_the_charts each_chart all_my_charts both_of_the_charts
  both_windows
place this ; 这张 这张图 当前图 当前图表 这个图 ; this_chart current_chart
once . ; 只提醒一次 一次 ; once only_once just_once
relation above ; 涨到 涨破 突破 站上 超过 高于 升到 涨过 上破 等它涨到 上穿 高过 以上 升破 冲上 冲破 涨过了 涨至 升至 涨上 站稳 大于 高出 冲到 升穿 超 有效突破 有效站上 ; above rises_to
  rises_above breaks_above over goes_above goes_over up_to climbs_to exceeds goes_past past gets_above is_above moves_above
  rises_over breaks_over climbs_above crosses_above goes_up_to gets_over tops passes is_over breaks_through breaks_out_above
  jumps_above rallies_to climbs_over hits_above goes_higher_than higher_than more_than breaks_out_of surpasses runs_to
  moves_over trades_above climbs_past rise_to rise_above go_above go_over break_above break_over climb_above climb_to
  climb_over get_above get_over move_above close_above trade_above went_above broke_above
relation below ; 跌到 跌破 低于 下破 跌穿 掉到 跌至 跌回 以下 下穿 掉破 降到 回落到 跌下 小于 失守 回调到 低过 跌落到 掉下 跌破了 降至 跌了到 跌穿了 掉到了 破 有效跌破 ; below falls_to
  falls_below drops_to drops_below under breaks_below dips_below goes_below down_to falls_under drops_under dips_under
  gets_below is_under is_below dips_to goes_under slips_below goes_down_to crosses_below sinks_below breaks_under is_less_than
  less_than lower_than comes_down_to falls_back_to pulls_back_to breaks_down_below slides_below tanks_below moves_below loses
  trades_below falls_through drops_through fall_to fall_below fall_under drop_to drop_below drop_under dip_below dip_under
  go_below go_under break_below get_below get_under move_below sink_below slip_below close_below trade_below down_below
  fell_below dropped_below
relation cross ; 到 到了 碰到 达到 价格到 到达 触及 来到 触到 摸到 碰 触碰 到价 破 回到 涨回 跌回到 重回 破了 ; reaches hits gets_to touches crosses comes_to
  gets_there breaks reach hit touch at is_at trades_at goes_to gets_back_to goes gets moves trades comes climbs_back
  falls_back gets_back is_trading
relation rises ; 涨 涨了 上涨 涨超 涨幅达到 涨幅超过 涨幅到 上涨超过 涨超过 再涨 拉升 上涨了 涨幅 涨幅超 ; rises gains climbs goes_up goes_up_by jumps is_up
  rises_by up gains_more_than rises_more_than is_up_by pumps moves_up rallies rises_over rise gain climb higher
relation falls ; 跌 跌了 下跌 跌超 跌幅达到 跌幅超过 跌幅到 下跌超过 跌超过 再跌 回撤 下跌了 跌幅 ; drops falls dips goes_down goes_down_by loses is_down
  drops_by falls_by down drops_more_than falls_more_than is_down_by dumps crashes declines tanks slides drops_over falls_over
  fall drop_by fall_by dip lose lower
sign golden_cross ; 金叉 黄金交叉 形成金叉 出现金叉 ; golden_cross bullish_cross crosses_up bullish_crossover makes_a_golden_cross
  has_a_golden_cross golden_crosses
sign death_cross ; 死叉 死亡交叉 形成死叉 出现死叉 ; death_cross dead_cross bearish_cross crosses_down bearish_crossover makes_a_death_cross
  death_crosses
sign bullish_divergence ; 底背离 ; bullish_divergence
sign bearish_divergence ; 顶背离 ; bearish_divergence
sign overbought ; 超买 进入超买 ; overbought gets_overbought is_overbought
sign oversold ; 超卖 进入超卖 ; oversold gets_oversold is_oversold
field high ; 最高价 最高点 高点 最高 高价 最高位 前高 ; high highs highest_price high_price highest_point top_price peak
field low ; 最低价 最低点 低点 最低 低价 最低位 前低 ; low lows lowest_price low_price lowest_point
field close ; 收盘价 收盘 收盘价格 收市价 ; close closing_price close_price closes
field highLow ; 高低点 最高最低点 高低价 最高价和最低价 高点和低点 最高最低价 高点低点 ; high_and_low high_and_the_low highs_and_lows high_low
field open ; 开盘价 开盘 开市价 ; opening_price open_price opening today's_open the_open
latest . ; 现价 当前价 当前价格 现在的价格 目前价格 最新价格 现在价格 当前价位 现在的价位 ; current_price latest_price last_price present_price price_now
  today's_price market_price
look red ; 红 红线 红色 标红 红的 成红 红色的 大红 ; red in_red
look green ; 绿 绿线 绿色 绿的 绿色的 ; green in_green
look blue ; 蓝 蓝线 蓝色 蓝色的 蓝的 ; blue in_blue
look yellow ; 黄 黄线 黄色 黄的 黄色的 ; yellow in_yellow
look orange ; 橙 橙色 橘色 橙色的 橘黄色 ; orange in_orange
look purple ; 紫 紫色 紫色的 ; purple violet in_purple
look pink ; 粉 粉色 粉红色 粉红 粉色的 ; pink in_pink
look black ; 黑 黑色 黑色的 黑的 ; black in_black
look grey ; 灰 灰色 灰色的 ; grey gray in_grey in_gray
look white ; 白 白色 白色的 ; white in_white
look thick ; 加粗一点 粗 粗一点 加粗 粗点 线粗一点 弄粗 弄粗一点 粗一些 变粗 变粗一点 粗的 更粗 调粗 ; thick thicker bold wider bolder fatter thicken thicken_the
look thin ; 细 细一点 细点 细一些 变细 变细一点 更细 调细 ; thin thinner narrower finer thin_out slim
look dashed ; 虚线 ; dashed dashed_line dashes a_dashed_line
look dotted ; 点线 ; dotted dotted_line a_dotted_line
look solid ; 实线 ; solid solid_line a_solid_line
look #px ; #像素 #个像素 ; #px #_px #_pixels #_pixel #_pixels_wide
number # ; #块 #元 #块钱 #点 #美元 #美金 #刀 #价位 #日元 #的价格 #块的 #个点位 #附近 #处 #位置 ; #_dollars #_bucks #_points #_yuan #_usd #_usdt #_dollar
  #_euros #_won #_yen
clock # ; #点 #点钟 #点半 下午#点 上午#点 早上#点 晚上#点 下午#点半 上午#点半 ; #pm #am #_pm #_am #_o'clock
between . ;  ; between
band upper ; 上轨 上轨线 ; upper_band upper_line upper_bollinger_band
band lower ; 下轨 下轨线 ; lower_band lower_line lower_bollinger_band
band middle ; 中轨 中轨线 ; middle_band middle_line
moment . ; 暂时 临时 一会儿 暂时先 ; for_a_sec for_a_minute for_a_moment for_a_while for_a_bit for_the_moment temporarily for_now
repeat . ; 每次 每回 每次都 ; every_time each_time whenever each_and_every_time
purpose . ; 止损 止盈 目标 目标价 买入 卖出 加仓 减仓 停损 停利 成本 止损的 ; stop stop-loss stop_loss take_profit take-profit target entry profit
  my_stop
param multiplier ; 倍数 ; multiplier factor
param stdDev ; 标准差 倍标准差 #倍标准差 #倍 ; standard_deviation standard_deviations std_dev stdev std_devs deviations deviation
days # ; #个月 #年 #周 #个星期 半年 #个礼拜 #天的 ; #_months #_month #_years #_year #_weeks #_week #m_view half_a_year a_year a_month
word name ; 名字 名称 组名 ; name
word background ; 背景 底色 背景色 背景颜色 主题 皮肤 界面 ; background background_color background_colour theme skin
word price ; 价格 股价 价位 币价 报价 现在价格 价 ; price the_price share_price prices
word color ; 颜色 线的颜色 色 ; colour color colours colors
word size ; 砖块大小 砖高 砖块高度 砖的大小 ; brick_size bricks brick_height box_size brick
word width ; 线宽 粗细 宽度 ; width line_width thickness
word axis ; 价格轴 纵轴 坐标轴 坐标 Y轴 轴 刻度 座标 ; price_axis axis y-axis scale price_scale
word pane ; 面板 栏 那栏 那一栏 副图窗口 窗格 ; panel pane subpanel subchart sub_pane box sidebar
bars # ; #根 #根K线 #根K棒 #根k线 #步 #个K线 #格K线 #根柱子 ; #_bars #_candles #_bar #_candle #_steps #_candlesticks #_bars_forward
  #_bars_ahead
percent # ; #% #％ #个点 #个百分点 #_% ; #% #_percent #_% #pct #_per_cent
just . ; 只 仅 仅仅 ; only just_the
last . ; 最近 过去 近 最后 最新的 近的 最近的 ; last past latest_few recent most_recent nearest closest
indicator MA ; #日线 #日均线 #均线 #天线 #天均线 #线 均线 移动平均线 平均线 日均线 移动平均 #天的均线 #日的均线 #日移动平均线 均线指标 #日均 #天均 均线组 #日平均线 移动均线 #单位均线 #周期均线 ;
  #_day #_day_ma #_day_average #_day_line #_day_moving_average #_ma #_moving_average #_day_averages #-day_ma
  #-day_moving_average #-day_average #-day_line #-period_ma #-period_moving_average #_period_moving_average #_period_ma #dma
  #_dma #_day_moving_averages #_day_sma #_day_simple_moving_average averages moving_averages moving_average average_line
  average ma mas moving_avg moving_avgs #_day_moving_avg #_day_avg sma simple_moving_average simple_moving_averages avg
  averages_please #-day_averages
length # ; #日 #天 #日的 #期 #周期 #周期的 ; #_days #_day #-day #_periods #_period #-period
indicator EMA ; #日EMA 指数移动平均 指数均线 指数移动平均线 #天EMA #日指数均线 指数平均线 #日指数移动平均线 ; #_ema #_day_ema #_day_exponential_moving_average
  #_period_ema #-day_ema #-period_ema ema emas exponential_moving_average exponential_moving_averages exponential_average
  exponential_moving_avg exponential_ma
indicator BOLL ; 布林 布林带 布林线 布林通道 不林带 保利加通道 布林指标 布林通道线 布林轨道 保力加通道 布林格带 包宁杰带状 布灵带 布林代 ; bollinger_bands bollinger bbands
  boll_bands bolinger_bands bollinger_band bbs bollingers bolinger bollinger's_bands
indicator KDJ ; KD KD线 KD指标 随机指标 KD值 KDJ指标 ; stochastic stochastics stoch kdj stochastc stochastic_oscillator kd
indicator STOCHRSI ; 随机RSI ; stochastic_rsi stoch_rsi
indicator RSI ; 相对强弱 相对强弱指标 相对强弱指数 RSI指标 ; relative_strength_index relative_strength
indicator MA:60 ; 季线 ;
indicator MA:250 ; 年线 ;
indicator MA:120 ; 半年线 ;
indicator MA:20 ; 月线 ;
indicator MACD ; MACD指标 ; mcad mac-d macds
indicator ICHIMOKU ; 一目均衡 一目均衡表 一目 一目均衡图 云图 云 一目云图 云带 ; ichimoku ichimoku_cloud ichimoku_clouds cloud
indicator SAR ; 抛物线 抛物线转向 抛物线指标 抛物线转向指标 ; parabolic_sar sar parabolic psar
indicator SUPERTREND ; 超级趋势 超级趋势线 ; supertrend super_trend
indicator ATR ; 真实波幅 平均真实波幅 ; average_true_range
indicator BIAS ; 乖离率 乖离 ;
indicator VPVR ; 筹码峰 ; visible_range_volume_profile visible_range_profile
indicator CHIPDIST ; 筹码分布 筹码 ; chip_distribution
indicator NINE_TURN ; 九转 神奇九转 九转序列 ; nine_turn td_nine td9
indicator DONCHIAN ; 唐奇安通道 唐奇安 ; donchian donchian_channel donchian_channels
indicator KELTNER ; 肯特纳通道 肯特纳 ; keltner keltner_channel keltner_channels
indicator VWMA ; 成交量加权均线 ;
indicator VWAP ; 成交量加权平均价 均价线 成交量加权均价 ; vwap volume_weighted_average_price volume-weighted_average_price
  volume_weighted_average
indicator OBV ; 能量潮 ; on_balance_volume on-balance_volume
indicator CCI ; 顺势指标 ; commodity_channel_index
indicator WILLR ; 威廉指标 威廉 ; williams williams_%r williams_r
indicator MOM ; 动量 动量指标 ; momentum
indicator MFI ; 资金流量指标 ; money_flow_index money_flow
indicator DMI ; 动向指标 ;
indicator VEGAS ; 维加斯通道 维加斯 ; vegas vegas_tunnel
to . ; 成 为 到 -> → 变为 至 ; to into as -> for_a for should_be should_have should_use up_to down_to should_start_as back_to
object . ;  ; by
object with ; ; with
link . ; 但 但是 不过 然后 接着 顺便 顺手 另外 还有 并且 并 而且 随后 同时 之后再 完了 最后 可是 只是 接下来 再然后 顺带 顺带把 与此同时 ; but then plus_also and_then and_also
  afterwards after_that while_you're_at_it though however
also . ; 也 也要 ; too also as_well as_well_please
or . ; 或 或者 ; or
beside . ; 并排 并列 一起看 同屏 放一起 左右并排 同时看 对照 对着看 对比着看 ; next_to_each_other side_by_side beside_each_other together side-by-side
  in_one_window in_one_view on_one_screen on_the_same_screen in_the_same_window beside next_to
oops mean ; 我是说 我的意思是 ; sorry i_mean i_meant sorry_i_meant
oops . ; 不对 不对不对 哦不 说错了 啊不是 算了 不是不是 打错了 不是这个 错了 弄错了 搞错了 ; no_wait no_sorry oops scratch_that actually no, actually_no wait_no
  never_mind nevermind that's_wrong that's_not_it not_that not_that_one wrong_one forget_it forget_that
and . ; 再 和 跟 与 以及 、 及 & 还有个 外加 ; and n & as_well_as and_the +
called . ; 叫 叫做 名叫 取名 就叫 名字叫 名为 叫作 命名为 取名叫 ; called named name_it call_it titled
drop . ; 着 一下子 赶紧 赶快 一下吧 麻烦把 我把 给它 那边 标的 想 了 从 是 当前 现在 请 帮我 帮忙 麻烦你 麻烦 给我 我 你 一下 先 在 里 那张 那 一声 起来 好 请帮我 又 还 每 块 待会儿还要用 地方 到图上
  级别 那根 我的 让 给 时间 就好 就行 就可以 咱 个 张 给我把 帮我把 帮我看 帮 我想 麻烦帮我 请问 我们 直接 马上 立刻 重新 稍微 再次 出来 上去 股票 类型 图表类型 样式 模式 页面 哈喽 你好 拜托 有点 中 之间 这里
  那里 期间 默认用 样子 这样 哎 嗯 诶 走势 行情 股 试试 试一下 看看效果 一层 一套 还是 好点 不错 算了吧 这边 这样子 您 麻烦您 劳驾 回来 更 想要的 行 那种 种 一些 些 旁边那个 多 请您 得 过来 过去 一眼 走起 安排
  安排上 样式的 一组 这组 的那个 显示为 就 上的 上面 布局 图表布局 千万 别忘了 不要忘了 别忘记 别忘 汇率 品种 自定义 重要的 主要的 一下哈 ETF 手画的 手绘的 最好 稍 走势图 赶紧把 全都给我 页 帮我再 顺带帮我 现价图
  够了 要不 要不然 一堆 那一堆 这一堆 分别 往 一键 图层 看趋势 起 一遍 不好意思 抱歉 打扰一下 打扰了 的位置 位置 全年 那个位置 ; the a an my me i i'd i'll i_would like_to would
  could you in of now want need let's let ok okay here so just 's s we're kindly hey as_well on_here turn take chart_type
  timeframe time_frame interval little bit a_little a_bit of_the as_a color_of colour_of have yes yeah quickly mate sir bars
  with_the got gotta wanna on_the_candles mode to_my from_my we again go quick quickly_please hi hello cheers right_now
  and_please style it_please wait well then_please stock ticker over_to when_you_can on_it i'd_like_to i_want_to want_to
  i_need_to i_would_like_to need_to like_to screen display_mode at instead ye yep yup dear buddy there one's lets let's_see
  try now_please if_you_can if_possible real_quick right_away straight_away asap um ok_so alright cool nice perfect today's
  mode_please simple be would_be_nice nice_to_have fine more yet around rather again_please new let_us show_us don't_forget_to
  do_not_forget_to remember_to our currency_pair exchange_rate custom important main_the hand-drawn lah page instead_please
  real_quickly just_now_please also_please if_you_would cheers_thanks the_whole both_the is_enough from anymore any_more
  any_longer i've_set i_set i_drew i've_drawn i_made the_start_of start_of the_beginning_of beginning_of lemme if_available
  if_you_have_it if_that's_possible layer session i_just_added i_added sse: szse: hkex: nasdaq: nyse:
drop object ; 把 将 ;
drop polite ; 吧 呗 哈 啊 呀 哦 啦 谢谢 谢了 感谢 嘛 噻 喽 咯 行吧 ; for_me thanks thank_you thanks_a_lot thx ty cheers_mate lah mate_please
  pretty_please please pls plz
drop of ; 的 ;
`

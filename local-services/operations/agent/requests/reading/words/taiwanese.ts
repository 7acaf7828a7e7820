/** How traders in Taiwan type, where it isn't only Chinese in traditional characters. In rows as in `english.ts`. */
export const TAIWANESE_WORDS = `
verb add ; 加進 加進來 加上去 丟進 補上
verb show ; 叫出 叫出來
verb remove ; 拿掉 拿走 去掉 移掉 刪掉 清掉 換掉
verb change ; 調成 切成 切到 切換到 改看 換看 換去
verb draw ; 各拉 各拉一條 各畫一條
verb alert ; 跟我說 跟我講 叫我 通知我 提醒我
verb step ; 往前 往前走 往前推
verb undo ; 復原 還原
verb only ; 只要 只剩
strange . ; 這指標 這個指標 這根K棒 從這根開始 這檔以外
theme light ; 淺色系 背景調成白色 背景改成白色
theme dark ; 黑色 背景調成黑色 背景改成黑色 深色系 暗黑
grid 1x2 ; 兩個畫面 切成兩個畫面 分割畫面 兩個視窗 分成兩個畫面 左右分割 分割成兩個
grid #charts ; 分割成#格 切成#格 #個畫面 #格畫面 #個視窗 #分割
grid more ; 再多開一張圖 多開一張圖 再開一張圖 再開一個圖 再加一張圖
panel orderflow ; 五檔 五檔報價 委買委賣 最佳五檔
drawing rectangle ; 框一下 圈起來 畫個框
alerts . ; 到價警示 警示 到價提醒 到價通知 價格警示 警報 通知 的通知
watchlist . ; 自選 自選股 自選清單 自選名單 觀察清單
undo last ; 剛剛那個 剛剛那步 剛才那個
place middle ; 中間 中間的圖 中間那張圖
place topLeft ; 左上 左上角
place topRight ; 右上 右上角
place bottomLeft ; 左下 左下角
place bottomRight ; 右下 右下角
indicator MA:240 ; 年線
drop . ; 順便 好了
`

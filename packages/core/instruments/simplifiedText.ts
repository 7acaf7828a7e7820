import { toSearchText } from '#packages/core/records/toSearchText.ts'
import { NAME_PAIRS } from './traditionalName.ts'

/** Each simplified character before the one that people write in its place in Taiwan, beside those of `NAME_PAIRS`. */
const PAIRS =
  '档檔万萬丑醜专專丛叢东東丝絲丢丟严嚴丧喪个個个箇丰豐临臨丽麗举舉么麼么麽义義乌烏乐樂乔喬习習乡鄉书書买買乱亂了瞭争爭于於亏虧云雲亩畝亲親亿億仅僅仆僕从從仑侖仑崙仓倉仪儀们們价價仿倣众眾优優伙夥会會伞傘伟偉伤傷伪偽伫佇余餘' +
  '佛彿你妳佣傭侄姪侠俠侣侶侥僥侦偵侧側侨僑侩儈俩倆俭儉借藉倾傾偿償儿兒克剋兑兌党黨关關兴興具俱兹茲养養兽獸内內冈岡册冊写寫冯馮冲沖冲衝决決况況冻凍凄悽凄淒准準凉涼减減凑湊凛凜几幾凤鳳凭憑凯凱凶兇出齣击擊凿鑿划劃刘劉则則刚剛' +
  '删刪别別别彆刮颳制製刹剎刽劊剂劑剑劍剥剝剧劇剩賸劝勸办辦励勵劲勁劳勞势勢勋勛勋勳匀勻升昇升陞华華协協单單卖賣卜蔔占佔卢盧卤鹵卤滷卧臥却卻厂廠厅廳历曆历歷厉厲压壓厌厭厕廁厘釐厢廂厦廈厨廚厩廄县縣参參双雙发發发髮变變叙敘叠疊' +
  '只隻只祇台臺台颱台檯叶葉叹嘆叹歎吁籲吃喫吊弔后後向嚮吓嚇吕呂吗嗎吨噸听聽启啟启啓吴吳呐吶呕嘔员員呛嗆呜嗚周週咏詠咙嚨咸鹹咽嚥哄鬨响響哑啞哗嘩哗譁哟喲唇脣唤喚啮齧啰囉啸嘯喂餵喷噴嘘噓嘱囑噪譟嚣囂回迴团團团糰园園困睏囱囪围圍' +
  '图圖圆圓圣聖坏壞坚堅坛壇坛罈坝壩坞塢坟墳坠墜垄壟垒壘垦墾垫墊堑塹堕墮堤隄墙牆壮壯声聲壳殼壶壺处處复復复複够夠头頭夸誇夹夾夺奪奋奮奖獎奥奧奸姦妆妝妇婦妈媽姐姊姜薑娄婁娇嬌娘孃娱娛婴嬰婶嬸孙孫孪孿宁寧宝寶实實宠寵审審宪憲宫宮' +
  '家傢宽寬宾賓寝寢寻尋寿壽将將尔爾尘塵尝嘗尝嚐尧堯尸屍尽盡尽儘局侷局跼层層屉屜届屆屡屢屿嶼岁歲岂豈岗崗岛島岩巖峡峽峦巒崭嶄巩鞏布佈帅帥师師帘簾帜幟带帶帧幀席蓆帮幫幂冪干乾干幹并並并併幸倖广廣庄莊庆慶庐廬库庫应應庙廟庞龐' +
  '废廢开開异異弃棄张張弥彌弥瀰弦絃弯彎弹彈归歸当當当噹录錄彦彥彩綵彻徹征徵径徑御禦忆憶志誌忧憂念唸怀懷态態怂慫怜憐恋戀恤卹恳懇恶惡恼惱悦悅悬懸悯憫惊驚惧懼惨慘惩懲惫憊惭慚惮憚惯慣愈癒愤憤愿願慑懾懒懶戏戲战戰戚慼戮僇户戶才纔' +
  '扎紮扑撲托託扣釦执執扩擴扫掃扬揚扰擾折摺抚撫抛拋抡掄抢搶护護担擔拢攏拣揀拥擁拦攔拧擰拨撥择擇挂掛挚摯挛攣挝撾挞撻挟挾挠撓挡擋挣掙挤擠挥揮挽輓捆綑捞撈损損捡撿换換捣搗捻撚掳擄掷擲掸撢掺摻揽攬搀攙搁擱搂摟搅攪搜蒐携攜摄攝摆擺' +
  '摇搖摊攤撑撐撵攆撷擷擞擻敌敵敛斂斋齋斗鬥斩斬断斷无無旧舊时時旷曠昆崑昵暱昼晝显顯晋晉晒曬晓曉晕暈暂暫术術朴樸杀殺杂雜权權杆桿杠槓条條来來杨楊杯盃杰傑松鬆板闆极極构搆枢樞枪槍枪鎗枫楓柜櫃柠檸栅柵栈棧栋棟栏欄树樹栗慄样樣桨槳' +
  '桩樁梁樑梦夢检檢棱稜椭橢楼樓榨搾槛檻横橫樱櫻橱櫥欢歡欲慾歼殲残殘殴毆殷慇毁毀毁燬毕畢毙斃毡氈氢氫汇匯汇彙汉漢污汙汤湯汹洶沈瀋沟溝没沒沦淪沧滄沾霑泄洩泛氾泛汎泞濘注註泪淚泻瀉泼潑洁潔洒灑洼窪浅淺浇澆浊濁测測浏瀏浑渾浓濃浚濬' +
  '涂塗涌湧涡渦涣渙涤滌涧澗涩澀渊淵渍漬渐漸渗滲游遊湿溼湿濕溃潰溅濺滚滾滞滯满滿滤濾滥濫滦灤滨濱滩灘潍濰潜潛濒瀕灭滅灯燈灵靈灾災灿燦炉爐炮砲点點炼煉炼鍊炽熾烁爍烂爛烛燭烟菸烟煙烦煩烩燴烫燙烬燼焊銲焕煥焰燄熏燻爱愛爷爺牵牽牺犧' +
  '犊犢状狀犹猶狈狽狞獰独獨狭狹狮獅狰猙狱獄狸貍猎獵猫貓献獻獭獺玛瑪环環珐琺球毬琅瑯琐瑣瑶瑤瓮甕画畫畅暢畴疇疗療疟瘧疡瘍疮瘡疯瘋症癥痉痙痒癢痪瘓痴癡瘪癟瘫癱癣癬皑皚皱皺盏盞盐鹽监監盖蓋盗盜眯瞇着著睁睜瞒瞞瞩矚矫矯矾礬码碼砖磚' +
  '砾礫硕碩确確碍礙磷燐礼禮祷禱祸禍禄祿秃禿秆稈种種秘祕积積称稱秽穢税稅稳穩穷窮窃竊窍竅窑窯窜竄窝窩窥窺竖豎竞競笋筍笔筆笺箋笼籠筑築筛篩签簽签籤简簡箩籮篓簍篮籃篱籬类類粤粵粪糞粮糧系係系繫紧緊纠糾纤縴级級纪紀纫紉纬緯纲綱纵縱' +
  '纶綸纷紛纺紡线綫练練组組绅紳细細织織终終绊絆绍紹绎繹绑綁绒絨结結绕繞绘繪给給绚絢络絡绝絕绞絞统統绢絹绣繡绥綏绦絛继繼绪緒绰綽绳繩绵綿绷繃绸綢绽綻绿綠缀綴缄緘缅緬缆纜缉緝缎緞缓緩缔締缕縷编編缘緣缚縛缝縫缠纏缨纓缩縮缮繕缴繳' +
  '罗羅罚罰罢罷羡羨翘翹耸聳耻恥聂聶聋聾职職聪聰肃肅肠腸肤膚肮骯肾腎肿腫胀脹胁脅胆膽胜勝胡鬍脉脈脏臟脏髒脐臍脑腦脓膿脚腳脱脫脸臉腊臘腻膩腾騰致緻舆輿舍捨舰艦舱艙艰艱艳艷艳豔艺藝节節芜蕪芦蘆苇葦苍蒼苏蘇范範茎莖茧繭荆荊荐薦荚莢' +
  '荡蕩荡盪荣榮荤葷荧熒荫蔭莲蓮获獲获穫莹瑩萝蘿萤螢萧蕭萨薩葱蔥蒋蔣蓟薊蔷薔蔼藹蕴蘊薯藷藤籐虏虜虑慮虫蟲虱蝨虽雖虾蝦蚀蝕蚁蟻蚂螞蚕蠶蛊蠱蛮蠻蜕蛻蜗蝸蜡蠟蝇蠅蝉蟬蝎蠍衅釁衔銜补補表錶衬襯袄襖袜襪袭襲装裝裤褲见見观觀规規觅覓视視' +
  '览覽觉覺触觸誉譽誊謄订訂讣訃认認讥譏讨討让讓讫訖训訓议議讯訊记記讲講讳諱讶訝许許讹訛论論讼訟讽諷访訪诀訣证証评評诅詛识識诈詐诉訴诊診词詞译譯试試诗詩诚誠诛誅话話诞誕诡詭询詢诣詣该該详詳诧詫诫誡诬誣语語误誤诱誘诲誨说說说説' +
  '诵誦请請诸諸诺諾读讀诽誹课課谁誰调調谅諒谆諄谈談谊誼谋謀谍諜谎謊谐諧谓謂谗讒谘諮谚諺谜謎谢謝谣謠谤謗谦謙谨謹谬謬谭譚谱譜谴譴谷穀贝貝贞貞贡貢责責贤賢败敗账賬账帳质質贩販贪貪贫貧贬貶购購贮貯贯貫贰貳贱賤贴貼贵貴贷貸贺賀贼賊贾賈' +
  '贿賄赁賃赂賂赃贓赊賒赋賦赌賭赎贖赏賞赐賜赔賠赖賴赘贅赚賺赛賽赞贊赞讚赠贈赡贍赢贏赣贛赵趙赶趕趋趨跃躍践踐踊踴踌躊踪蹤躯軀轧軋轨軌轩軒转轉轮輪轰轟轴軸轻輕载載轿轎较較辅輔辆輛辈輩辉輝辊輥辐輻辑輯辕轅辖轄辗輾辙轍辞辭辟闢辩辯' +
  '辫辮边邊辽遼迁遷过過迈邁还還这這进進远遠违違迟遲迹跡迹蹟适適选選逊遜递遞逻邏遗遺遥遙邓鄧邮郵邹鄒邻鄰郁鬱郑鄭酝醞酱醬酸痠酿釀采採释釋里裡里裏鉴鑑鉴鑒针針钉釘钒釩钓釣钙鈣钜鉅钝鈍钞鈔钟鍾钟鐘钠鈉钡鋇钥鑰钦欽钨鎢钩鉤钮鈕钱錢' +
  '钳鉗钳箝钵缽钻鑽钾鉀铀鈾铃鈴铆鉚铣銑铬鉻铭銘铰鉸铲剷铲鏟铺鋪链鏈锁鎖锄鋤锅鍋锋鋒锐銳锑銻错錯锚錨锣鑼锤錘锤鎚锥錐锦錦锭錠键鍵锯鋸锹鍬锻鍛镀鍍镁鎂镇鎮镊鑷镐鎬镜鏡镭鐳镰鐮镶鑲长長门門闪閃闭閉问問闯闖闰閏闲閑闲閒间間闷悶闸閘' +
  '闹鬧闺閨闻聞闽閩阀閥阁閣阂閡阅閱阅閲阎閻阐闡阑闌阔闊队隊阳陽阴陰阵陣阶階陆陸陇隴陈陳陕陝陨隕险險随隨隐隱隶隸难難雇僱雏雛雾霧霉黴静靜面麵韦韋韧韌韩韓韵韻页頁顶頂顷頃项項顺順须須须鬚顽頑顾顧顿頓颁頒颂頌颅顱颇頗颈頸颊頰颐頤' +
  '频頻颓頹颖穎颗顆颚顎颜顏额額颠顛颤顫风風飘飄飙飆飞飛饥飢饥饑饭飯饯餞饰飾饱飽饲飼饵餌饶饒饺餃饼餅饿餓馁餒馅餡馆館馈餽馈饋馋饞馏餾馒饅马馬驭馭驮馱驯馴驰馳驱驅驳駁驴驢驹駒驻駐驼駝骂罵骄驕骆駱骇駭骋騁验驗骏駿骑騎骗騙骚騷骡騾' +
  '骤驟鱼魚鲁魯鲍鮑鲜鮮鲤鯉鲨鯊鲸鯨鳃鰓鳄鱷鳖鱉鳞鱗鸟鳥鸣鳴鸥鷗鸦鴉鸭鴨鸯鴦鸳鴛鸵鴕鸽鴿鸿鴻鹃鵑鹅鵝鹊鵲鹏鵬鹤鶴鹰鷹齐齊齿齒龄齡龋齲龙龍龚龔龟龜'

/** Later pairs count. 只 is written 檔 in the names of Taiwan alone, and elsewhere 檔 is 档. */
const SIMPLIFIED = new Map(
  (NAME_PAIRS + PAIRS).match(/../gu)!.map(([simplified, traditional]) => [traditional, simplified]),
)

/** Most texts hold few of them, so looking up each Chinese character took twice as long. */
const TRADITIONAL = new RegExp(`[${[...SIMPLIFIED.keys()].join('')}]`, 'gu')

const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}]/u

/**
 * Writes a text in simplified characters, one for one, so that each keeps its place. It serves to read and to compare
 * what people write. What they see keeps their own characters.
 */
export function simplifiedText(text: string): string {
  return text.replaceAll(TRADITIONAL, (character) => SIMPLIFIED.get(character)!)
}

/**
 * What was typed into a search, in each form in which the market's own texts may hold it. Those have simplified characters,
 * also for readers in Taiwan or Hong Kong.
 */
export function marketSearchTexts(typed: string): string[] {
  return [...new Set([typed, simplifiedText(typed)].map(toSearchText))]
}

/** The same part of a text as it was written, for a `part` that was found in the text's simplified characters. */
export function writtenPart(text: string, part: string): string {
  const place = simplifiedText(text).indexOf(part)
  return place < 0 ? part : text.slice(place, place + part.length)
}

/**
 * A question in the script in which questions are read. Japanese shares some of the traditional characters, and stays as it
 * was typed.
 */
export function readableQuestion(question: string, language?: string): string {
  return language?.startsWith('ja') || KANA.test(question) ? question : simplifiedText(question)
}

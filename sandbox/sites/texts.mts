/** The texts of the manufacturer's web pages. */

export type Translations = readonly [en: string, zh: string];

/**
 * The name heads the store, manufacturer and video pages, and is also their document title.
 * `about` appears on both the store page and the manufacturer's page, `slogan` only on the latter,
 * `appDescription` only in the store, and `feedback` below the notices. The keys are listed in the
 * type, so a missing or misspelt one is a type error. The texts are escaped when they are
 * rendered: "&" can be written as it is, but markup would show up as text. `siteRoutes.test.mts`
 * looks for the English name on the manufacturer's page.
 */
export const manufacturer: Record<'name' | 'slogan' | 'appDescription' | 'about' | 'feedback', Translations> = {
  name: ['Velmorax', '维墨拉'],
  slogan: ['Smart control, close at hand', '智能控制，触手可及'],
  appDescription: ['Companion for smart modules', '智能模块的手机伴侣'],
  about: [
    'One app for relays, thermostats, power supplies, signal generators, clocks and speakers: switch them from anywhere, set timers, read charts, and be told when something is wrong.',
    '一个应用，管理继电器、温控器、数控电源、信号发生器、时钟与音箱：远程开关、定时任务、历史曲线，异常及时通知。',
  ],
  feedback: [
    'Tell us what works and what does not: in the app under Profile, Opinion & Feedback. We read every message.',
    '欢迎在应用的“个人中心 - 意见&反馈”中告诉我们您的想法，每一条留言我们都会认真阅读。',
  ],
};

/**
 * The page shows the notices in this order, so keep the smallest `daysAgo` first for the newest to
 * be on top. The age is stored instead of a date so that the notices never grow old: on
 * 2026-04-03, a `daysAgo` of 3 is shown as 2026-03-31, and a day later as 2026-04-01. `kind`
 * becomes the small tag next to the date.
 */
export const notices: { daysAgo: number; kind: Translations; title: Translations; text: Translations }[] = [
  {
    daysAgo: 3,
    kind: ['Firmware', '固件'],
    title: ['New firmware for thermostats', '温控器新固件发布'],
    text: [
      'Charts load faster, and a lost probe is reported at once. Install it from the settings page of your device.',
      '曲线加载更快，探头脱落即时报警。请在设备的设置页面升级。',
    ],
  },
  {
    daysAgo: 12,
    kind: ['Service', '服务'],
    title: ['Cloud maintenance at night', '夜间云端维护'],
    text: [
      'From 02:00 to 03:00 (UTC+8) remote control may pause for a few minutes. Timers on the device go on running.',
      '北京时间 2:00 至 3:00 远程控制可能短暂中断，设备上的定时任务不受影响。',
    ],
  },
  {
    daysAgo: 34,
    kind: ['Tip', '技巧'],
    title: ['Alarms in WeChat', '微信接收设备报警'],
    text: [
      'Bind your WeChat account under Profile, and alarms reach you there as well.',
      '在“个人中心”页面绑定微信账号，即可在微信中收到设备报警。',
    ],
  },
];

/** The title, and the two colours of the preview image. */
export const videos: [title: Translations, from: string, to: string][] = [
  [['Wire a relay in one minute', '一分钟接好继电器'], '#c8611a', '#8f3f0c'],
  [['First charge with a power supply', '用数控电源充电'], '#3f6fd0', '#2b4fa8'],
  [['A warm floor in the morning', '清晨地暖自动开启'], '#c4533c', '#9c3a2a'],
  [['Set up your weather clock', '天气时钟快速上手'], '#28805a', '#1f6b4c'],
];

/**
 * One chapter feeds several pages: its own page, the list of the manual, the whole manual on one
 * page and, except for the first chapter, a product card on the manufacturer's page. Each page
 * takes only some of the fields.
 */
export interface Chapter {
  /** The last part of the page's URL. */
  path: string;
  /**
   * Also serves as the label of the button that leads here from the previous chapter, so it should
   * make sense without its surroundings.
   */
  title: Translations;
  /**
   * Shown in the list of the manual, on the chapter's page and on the product card, but not in the
   * whole manual.
   */
  subtitle: Translations;
  /**
   * In the order in which the user performs them. The page adds the numbers, so the texts must not
   * contain any.
   */
  steps: Translations[];
  /**
   * Appears only on the chapter's own page, in a card below the steps.
   */
  hint: Translations;
}

/**
 * The order has a meaning. Each chapter page links to the entry that follows, so "add" leads to
 * "relay", and "speaker", the last one, has no button. "add" must stay first, because the
 * manufacturer's page leaves out the first entry and presents the other five as products. Every
 * `path` must be unique, since the route takes the first match, and must consist of characters
 * that need no encoding, since it is put into links unchanged. The test of the whole manual looks
 * for the English title "Thermostats".
 */
export const chapters: Chapter[] = [
  {
    path: 'add',
    title: ['Add a device', '添加设备'],
    subtitle: ['Bring a new module onto your Wi-Fi in about a minute.', '约一分钟即可让新设备连上家中的 Wi-Fi。'],
    steps: [
      [
        'Connect your phone to the 2.4 GHz Wi-Fi that the device is to use.',
        '将手机连接到设备要使用的 2.4 GHz Wi-Fi。',
      ],
      [
        'Hold the pairing button until the light flashes four times, then pauses for a second.',
        '长按配对按钮，直到指示灯连续闪烁四次后中断一秒。',
      ],
      ['Tap the plus button in the app and choose how to connect.', '在应用中点击加号按钮，选择连接方式。'],
      ['Enter the Wi-Fi password, name the device and choose a category.', '输入 Wi-Fi 密码，填写设备名称并选择分类。'],
    ],
    hint: [
      'Not found? Move closer to the router, or use the compatibility mode.',
      '没有连上？请靠近路由器，或改用兼容模式。',
    ],
  },
  {
    path: 'relay',
    title: ['Relays and switches', '继电器与开关'],
    subtitle: [
      'Switch lamps, pumps and sockets from anywhere, by hand or by the clock.',
      '随时随地控制灯具、水泵和插座，也可按时间自动开关。',
    ],
    steps: [
      ['Switch the mains off before you wire anything.', '接线前请先切断电源。'],
      ['Connect the live wire to COM and the load to NO.', '火线接 COM 端，负载接 NO 端。'],
      ['Tap the round button on the device page to switch.', '在设备页面点击圆形按钮即可开关。'],
      ['Timers and delays go on working while your phone is away.', '手机不在身边时，定时与延时照常运行。'],
    ],
    hint: [
      'For a garage door or a bell, turn inching on: the relay lets go by itself.',
      '用于车库门或门铃时请开启点动，继电器会自动断开。',
    ],
  },
  {
    path: 'thermostat',
    title: ['Thermostats', '温控器'],
    subtitle: [
      'Keeps a room, a tank or an incubator at the temperature you set.',
      '让房间、水箱或孵化箱保持在您设定的温度。',
    ],
    steps: [
      ['Put the probe where the temperature matters, away from the heater.', '将探头放在需要测温的位置，远离加热器。'],
      ['Set the temperature at which heating starts and the one at which it stops.', '设置开始加热和停止加热的温度。'],
      ['Set an upper and a lower alarm, and choose how you want to be told.', '设置高温与低温报警，并选择通知方式。'],
      ['Open the chart to see the last 72 hours.', '打开曲线图可查看最近 72 小时的温度。'],
    ],
    hint: [
      'The reading is off? Tap the small icon next to it to correct it.',
      '显示温度有偏差？请点击读数旁的图标进行校正。',
    ],
  },
  {
    path: 'power-supply',
    title: ['DC power supplies', '数控电源'],
    subtitle: [
      'Set voltage and current from the phone, over the cloud, the local network or Bluetooth.',
      '通过云端、局域网或蓝牙，在手机上设置电压和电流。',
    ],
    steps: [
      ['Set the protection limits first, then the voltage and the current.', '请先设置保护参数，再设置电压和电流。'],
      ['Connect the load, then switch the output on.', '接好负载后再打开输出。'],
      ['Save settings that you need often as a data group.', '常用参数可保存为数据组。'],
      ['Next to the device the app changes to Bluetooth by itself.', '靠近设备时，应用会自动切换到蓝牙。'],
    ],
    hint: [
      'A red code such as OVP or OCP names the protection that has cut the output.',
      '红色代码（如 OVP、OCP）表示触发了哪一项保护。',
    ],
  },
  {
    path: 'pwm',
    title: ['PWM generators', 'PWM 信号发生器'],
    subtitle: [
      'One or two channels with their own frequency and duty cycle.',
      '单路或双路输出，频率与占空比独立可调。',
    ],
    steps: [
      ['Connect the signal output and the common ground.', '连接信号输出端与公共地。'],
      ['Choose the frequency range, then the frequency.', '先选择频率档位，再设置频率。'],
      ['Move the slider to set the duty cycle.', '拖动滑块调节占空比。'],
    ],
    hint: ['Limits for each channel protect what is connected.', '可为每一路设置上下限，保护所接设备。'],
  },
  {
    path: 'speaker',
    title: ['Clocks and speakers', '时钟与音箱'],
    subtitle: ['Weather, alarms and music, set up from the phone.', '天气、闹钟和音乐，全部在手机上设置。'],
    steps: [
      [
        'Speakers: pull the AUX cable out, and wait for the blue light to flash quickly.',
        '音箱：请拔出 AUX 线，等待蓝灯快速闪烁。',
      ],
      ['Find the speaker under Bluetooth in the app.', '在应用的蓝牙页面中找到音箱。'],
      ['Clocks: choose your city, so that time and weather are right.', '时钟：选择所在城市，时间与天气即可准确显示。'],
    ],
    hint: ['A speaker plays for one phone at a time.', '音箱同一时间只能连接一部手机。'],
  },
];

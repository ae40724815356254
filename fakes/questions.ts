/** What the fake model asks about its topic. */
export interface SampleQuestion {
  /** The card of the sample map that it belongs to. */
  node?: string;
  /** On other maps it is asked where the material speaks of all these. */
  words: string[];
  point: string;
  front: string;
  /** Without options the statement is to be judged. */
  options?: string[];
  answer: string;
  back: string;
  importance: 1 | 2 | 3;
}

export const QUESTIONS: SampleQuestion[] = [
  {
    node: '暗反应',
    words: ['类囊体', '基质'],
    point: '光反应和暗反应各在叶绿体的什么地方进行',
    front: '光合作用的暗反应在叶绿体的哪个部分进行？',
    options: ['类囊体膜上', '基质里', '外膜上', '类囊体腔里'],
    answer: '基质里',
    back: '暗反应的酶溶解在基质里；类囊体膜上进行的是光反应。',
    importance: 2,
  },
  {
    node: '光反应',
    words: ['ATP', 'NADPH'],
    point: '光反应把光能变成了什么',
    front: '光反应结束时，光能变成了哪里的化学能？',
    options: ['二氧化碳和水', 'ATP 和 NADPH', '叶绿素 a 和叶绿素 b', '氧气'],
    answer: 'ATP 和 NADPH',
    back: '电子传递放出的能量存进 ATP，电子最后交给 NADPH，两者再去推动暗反应。',
    importance: 3,
  },
  {
    node: '水的光解',
    words: ['水', '氧气', '标记'],
    point: '用什么证据说明氧气来自水',
    front: '给植物的水做上 18O 标记，二氧化碳不做标记。放出的氧气会怎样？',
    options: ['带有标记', '不带标记', '一半带标记', '不再放出氧气'],
    answer: '带有标记',
    back: '氧气是水分解时放出的，所以标记跟着水走；标记二氧化碳时，氧气里找不到它。',
    importance: 3,
  },
  {
    node: '水的光解',
    words: ['水', '电子', '氧气'],
    point: '反应中心失去的电子由谁补上',
    front: '在光反应里，反应中心失去的电子由二氧化碳补上。',
    answer: '错',
    back: '补上电子的是水：水分解成氧气、氢离子和电子。',
    importance: 2,
  },
  {
    node: '捕获光能的色素',
    words: ['叶绿素', '绿光'],
    point: '叶片为什么是绿色的',
    front: '多数植物的叶片看上去是绿色的，原因是什么？',
    options: ['色素主要吸收绿光', '绿光几乎不被吸收，被反射出来', '叶绿素会发出绿光', '绿光的能量最高'],
    answer: '绿光几乎不被吸收，被反射出来',
    back: '叶绿素和类胡萝卜素吸收红光和蓝紫光，剩下的绿光进入我们的眼睛。',
    importance: 1,
  },
  {
    node: '二氧化碳的固定',
    words: ['五碳化合物', '三碳化合物'],
    point: '二氧化碳进入暗反应后先和谁结合',
    front: '二氧化碳进入暗反应以后，首先和哪一类物质结合？',
    options: ['三碳化合物', '五碳化合物', '葡萄糖', 'NADPH'],
    answer: '五碳化合物',
    back: '五碳化合物接住二氧化碳，随即分成两个三碳化合物，这一步叫作二氧化碳的固定。',
    importance: 2,
  },
  {
    node: '三碳化合物的还原',
    words: ['三碳化合物', 'ATP', '光'],
    point: '突然停止光照时，三碳化合物的量怎样变化',
    front: '正在进行光合作用的叶片突然没有了光照，短时间内三碳化合物会减少。',
    answer: '错',
    back: '没有光就没有新的 ATP 和 NADPH，三碳化合物还原不了，反而越积越多。',
    importance: 3,
  },
  {
    node: '二氧化碳的固定',
    words: ['RuBisCO'],
    point: '叶片为什么要备上大量的 RuBisCO',
    front: '催化二氧化碳固定的酶 RuBisCO 在叶片里含量特别多，是因为什么？',
    options: ['它每秒只能固定几个二氧化碳分子', '它很容易从气孔流失', '它还要吸收光能', '它由叶绿素合成'],
    answer: '它每秒只能固定几个二氧化碳分子',
    back: '这种酶干活很慢，叶片只好用数量来补。',
    importance: 1,
  },
  {
    node: '影响光合速率的因素',
    words: ['光饱和点'],
    point: '过了光饱和点，什么在限制光合速率',
    front: '光照已经超过光饱和点，要让光合作用再快一些，可以怎么做？',
    options: ['继续加强光照', '提高二氧化碳浓度', '减少浇水', '换成绿光'],
    answer: '提高二氧化碳浓度',
    back: '光已经够用，这时的短板是二氧化碳浓度和温度。',
    importance: 2,
  },
  {
    node: '二氧化碳浓度',
    words: ['二氧化碳', '大棚'],
    point: '大棚里增施二氧化碳为什么能增产',
    front: '空气里的二氧化碳浓度对多数作物来说常常不够，所以大棚里适当增施能够增产。',
    answer: '对',
    back: '空气里只有约 0.04%，提高到 0.1% 左右，多数作物明显增产；再高，气孔会关小。',
    importance: 1,
  },
  {
    node: '温度',
    words: ['酶', '35'],
    point: '温度过高时，光合速率为什么下降',
    front: '气温超过 35 ℃ 以后，多数植物的光合速率下降。主要原因是什么？',
    options: ['光照变弱', '酶逐渐失去活性，气孔关闭', '叶绿素变多', '水分解得太快'],
    answer: '酶逐渐失去活性，气孔关闭',
    back: '暗反应靠酶推动；太热时酶失去活性，气孔关上以后二氧化碳也进不来。',
    importance: 2,
  },
  {
    node: '光合作用的发现',
    words: ['柳树', '土壤'],
    point: '柳树实验排除了哪一种看法',
    front: '范·海尔蒙特种了五年柳树，土壤几乎没有变轻。这说明柳树增加的重量主要来自土壤。',
    answer: '错',
    back: '土壤几乎没有变轻，柳树却重了许多，所以增加的重量不是来自土壤。',
    importance: 1,
  },
];

/**
 * The labels by which a prompt tells the model where to look. Whoever builds the messages prints them from here, and a
 * test finds every label of a prompt file in this list.
 */
export const MARKERS = {
  courseOverview: '【课程纵览】',
  lessonPlan: '【本课教案】',
  lessonSource: '【本课原文】',
  lessonSegment: '【这一课分段在讲】',
  stepsTakenOver: '【这一步依赖的几步已经上完，学习者已经学习并掌握了】',
  noStepsTakenOver: '【这一步不依赖已经上完的其它步子】',
  sessionState: '【会话状态】',
  mapOverview: '【思维导图全貌】',
  mapChanges: '【思维导图变更】',
  nodeDetails: '【节点详细信息】',
  knowledgePassages: '【知识库补充材料】',
  classmateQuestions: '【同学的提问】',
  latestAnswer: '【用户最新回答】',
  teachMode: '【本回合讲法】',
  turnTask: '【本回合任务】',
  parentIssues: '【上一轮 node_proposals 的层级问题】',
  planRevision: '【修订要求】',
  classTranscript: '【课堂记录】',
  justTaught: '【老师刚讲完这段】',
  learnerPlan: '【这节课的教案】',
  learnerSource: '【这节课的教材】',
  learnerTurn: '【轮到你说话】',
  disclosedMap: '【思维导图现状】',
  recapGroups: '【已建分组清单】',
  chatMemory: '【历次会话形成的记忆】',
  fileTalk: '【整理这一段】',
  /** These open a message of a transcript. */
  quiz: '[随堂测验]',
  classmate: '[同学]',
  learner: '[用户]',
} as const;

/** A learner in the sample class, from the book to the quiz. Without a speech service he reads the lectures himself. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type FakeModelProvider, fakeProvider, startModelProvider, textsOf } from '../fakes/modelProvider.ts';
import { type FakeSpeech, startSpeechServices } from '../fakes/speech.ts';
import { speak } from '../fakes/voice.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';
import { launchBrowser } from './browser.ts';
import { type RunningHost, startHost } from './host.ts';

/**
 * One host, one browser page and one stored class carry through all the tests, which therefore
 * build on each other and need their order: each begins with the map, lesson and messages the one
 * before has left. The page is used as a learner would, while host.invoke prepares data and reads
 * back what was stored. The model's answers come from a local service, which hold can make wait,
 * so that a test can act while an answer is still on its way. Whoever changes the window size or
 * leaves text in the box has to undo it for the next test.
 */
let folder: string;
let service: FakeModelProvider;
let speech: FakeSpeech;
let host: RunningHost;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'quorvantile-microphone-'));
  const microphone = join(folder, 'one sentence.wav');
  writeFileSync(microphone, speak('我听明白了请你接着往下讲', ''));
  // The host gets the address of the speech service through its environment, so that has to run
  // first.
  [service, speech] = await Promise.all([startModelProvider(), startSpeechServices()]);
  host = await startHost({
    env: { QUORVANTILE_DASHSCOPE_URL: speech.url, QUORVANTILE_VOLCANO_SPEECH_URL: speech.url },
  });
  // These switches grant the microphone without asking and feed it from the file, which must be
  // written before the browser starts. With noloop the sentence is spoken once and silence
  // follows.
  browser = await launchBrowser([
    '--use-fake-ui-for-media-stream',
    '--use-fake-device-for-media-stream',
    `--use-file-for-fake-audio-capture=${microphone}%noloop`,
  ]);
  page = await browser.newPage({ viewport: { width: 1300, height: 800 } });
  await host.invoke('settings:setSetting', 'ai_service_mode', 'custom');
  await host.invoke('settings:saveProvider', fakeProvider(service));
  const maps = await Promise.all(
    ['光合作用', '别的'].map((title) => host.invoke('db:createMindmap', { title })),
  );
  // Each map begins with a root alone. Later counts of nodes rely on that.
  for (const { id: mindmap_id, title } of maps) {
    await host.invoke('db:createNode', { mindmap_id, title, node_type: 'root' });
  }
  const ids = maps.map(({ id }) => id);
  // Both maps are open and 光合作用 is in front. This is stored before the first test loads the page,
  // which finds it then.
  await host.invoke('settings:setSetting', 'open_workspaces', { ids, activeId: ids[0] });
});
afterAll(async () => {
  // Setup may have failed halfway, so each of these may still be undefined.
  await browser?.close();
  await host?.stop();
  await service?.close();
  await speech?.close();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * A map that is open but not in front keeps its elements in the page, so the label alone could
 * match more than one panel.
 */
const panel = () => page.getByLabel('上课', { exact: true }).and(page.locator('.side-panel:visible'));
const openPanel = () => page.getByTitle('展开上课面板').and(page.locator(':visible')).click();
const box = () => panel().locator('textarea');
const waiting = () => panel().getByText('思考中...');
/**
 * Relies on the history beginning with the newest class, and fails if there is none yet.
 */
const newestClass = async () => {
  const [newest] = await host.invoke('learning:listSessionHistory');
  return (await host.invoke('learning:getSession', newest!.id))!;
};
/**
 * Goes by the last text of each request, which is the prompt of that turn; what comes before it
 * doesn't count.
 */
const asked = (start: string) =>
  service.requests.filter((request) => textsOf(request).at(-1)!.content.startsWith(start));

/** Goes to an open map. */
async function switchTo(title: string): Promise<void> {
  await page.getByTitle('打开的工作区').click();
  await page.locator('.title-bar').getByText(title, { exact: true }).last().click();
}

/** Goes to the list of lessons, and on with the class that is held on one of them. */
async function reopen(lesson: RegExp): Promise<void> {
  await page.getByTitle('返回课程列表').click();
  const row = panel().locator('tbody', { hasText: lesson });
  const name = row.locator('.lesson-name');
  // A click on a lesson that is already unfolded would fold it and hide the button needed next.
  if ((await name.getAttribute('aria-expanded')) === 'false') await name.click();
  await row.getByText('继续', { exact: true }).click();
  // Waits for the talk itself, so that callers don't act on the list they have just left.
  await panel().getByText('接下来解决一个问题').first().waitFor();
}

/** The tutor first says what the next step is about, and teaches it in the turn after. */
async function say(text: string): Promise<void> {
  await box().fill(text);
  await box().press('Enter');
}

async function endLecture(): Promise<void> {
  await page.locator('.playback-dock').waitFor();
  await page.mouse.move(600, 300);
  await page.getByTitle('结束讲解').click();
}

/** What a test lets the model wait for, and how it answers then: as in the sample, if nothing else is said. */
function hold(start: string, answer: unknown = null): () => void {
  let letGo = () => {};
  // The executor runs at once, so letGo is already the real resolve when it is returned below.
  const held = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  service.answer = async (prompt) => {
    // Null leaves a prompt with another beginning to the sample's answer, so the rest of the class
    // goes on while this one waits.
    if (!prompt.startsWith(start)) return null;
    await held;
    // Works for one wait only: after the release, later prompts get the sample's answers again.
    // Since this sets the one shared answer, a second hold should begin only when the first is
    // through.
    service.answer = () => null;
    return answer;
  };
  return letGo;
}

it('offers the lessons of a book that came after the map was opened', async () => {
  await page.goto(host.url);
  await openPanel();
  // Proves that the panel was already open with no book to offer, which is the state the lessons
  // must later appear in.
  await page.getByText('没有可用的知识库，请先去知识库页面上传文档。').waitFor();

  await page.getByTitle('知识库').click();
  // Created through the host and not on the page, so the page is left and entered again before the
  // book is looked for.
  await host.invoke('kb:create', '植物');
  await page.getByTitle('设置').click();
  await page.getByTitle('知识库').click();
  await page.getByRole('button', { name: '植物', exact: true }).click();
  // Waiting begins before the click, as the event could otherwise pass unnoticed.
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: '上传文档' }).click();
  await (await chooser).setFiles(join(import.meta.dirname, '../fakes/光合作用讲义.txt'));
  await page.getByRole('button', { name: '划课' }).click();
  await page.getByText('4 节已划完').waitFor();

  await switchTo('光合作用');
  // The page was not loaded again since the panel said that there was nothing.
  await panel().getByText('第 1 课 · 叶绿体怎样捕获光能').waitFor();
});

it('begins a lesson, and goes on with it without asking the tutor again', async () => {
  await panel().getByText('上课', { exact: true }).nth(1).click();
  await panel().getByText('接下来解决一个问题').waitFor();
  expect(await panel().locator('header small').innerText()).toBe('第 1 课');
  // The words that open the class are stored as a message of the learner, as checked below, but
  // not shown to him.
  expect(await panel().getByText('开始上课').count()).toBe(0);
  // Without the buttons that lead through a longer talk nothing scrolls sideways either.
  const list = panel().locator('.chat-list');
  expect(await list.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0);
  const { messages } = await newestClass();
  expect(messages.map(({ role, content }) => [role, content.slice(0, 4)])).toEqual([
    ['user', '开始上课'],
    ['assistant', '接下来解'],
  ]);

  // Counted before leaving. Going on must show the stored talk and send the tutor no further
  // prompt, so the number stays.
  const turns = asked('【用户最新回答】').length;
  await page.getByTitle('返回课程列表').click();
  await panel().getByText('继续', { exact: true }).click();
  await panel().getByText('接下来解决一个问题').waitFor();
  expect(asked('【用户最新回答】')).toHaveLength(turns);
});

it('shows the name that a lesson gets while it is taught', async () => {
  const { lesson_id, lesson_title } = (await host.invoke('learning:listSessionHistory'))[0]!;
  // The second round gives the old name back, which leaves the lesson as later tests expect it.
  for (const title of ['叶子怎样吃到光', lesson_title]) {
    await host.invoke('learning:renameLesson', { lessonId: lesson_id!, title });
    await panel().getByRole('heading', { name: title }).waitFor();
  }
});

it('draws what is taught on the map, where it can be taken back, and makes the quiz meanwhile', async () => {
  // Holds back the prompt that begins with a brace until the lecture is over, so the quiz can't be
  // there before.
  const letQuiz = hold('{');
  await say('继续');
  await endLecture();
  letQuiz();
  await panel().locator('.quiz').waitFor();
  await panel().getByText('已更新思维导图：新增「叶绿体怎样捕获光能」、新增「光合作用发生在哪里」').waitFor();
  const mapId = (await newestClass()).mindmap_id!;
  // The root and the two cards named in the message. After taking them back only the root is left.
  expect(await host.invoke('db:getNodes', mapId)).toHaveLength(3);
  await panel().getByText('撤销').click();
  await eventually(async () => expect(await host.invoke('db:getNodes', mapId)).toHaveLength(1));
  // What was taken back can't be taken back twice.
  await panel().getByText('撤销').waitFor({ state: 'detached' });
});

it('opens a quiz that is taller than the panel at its beginning, with no button over it', async () => {
  // Low enough that the quiz doesn't fit into the panel.
  await page.setViewportSize({ width: 1300, height: 560 });
  await reopen(/第 1 课/);
  await eventually(async () => {
    const [list, quiz] = await Promise.all(
      ['.chat-list', '.quiz header'].map((part) => panel().locator(part).boundingBox()),
    );
    // The head of the quiz lies within the first 40 pixels of the list: with a list that starts at
    // 100, between 100 and 140.
    expect(quiz!.y).toBeGreaterThan(list!.y);
    expect(quiz!.y).toBeLessThan(list!.y + 40);
  });
  const quiz = await panel().locator('.quiz').boundingBox();
  const toEnd = await panel().getByLabel('回到最新消息').boundingBox();
  // The button that leads to the newest message begins where the quiz ends at its right, so it
  // covers no answer.
  expect(toEnd!.x).toBeGreaterThanOrEqual(quiz!.x + quiz!.width);
  await page.setViewportSize({ width: 1300, height: 800 });
});

it('hands in a blank quiz with a classmate’s question, and shows what was right', async () => {
  // Marks a doubt of the classmate, which the button for sending then announces together with the
  // blank quiz.
  await panel().locator('.class-doubt').first().click();
  await panel()
    .getByText(/^点发送：带上 1 条疑问 · 交白卷（共 \d 题）$/)
    .waitFor();
  await panel().getByLabel('发送', { exact: true }).click();
  await panel()
    .getByText(/共 \d 题，答对 0 题/)
    .waitFor();
  // What the tutor says about them leaves the marks in sight.
  await page.locator('.playback-dock').waitFor();
  const { messages } = await newestClass();
  const { questions, answers } = messages.find(({ quiz }) => quiz)!.quiz!;
  expect(await panel().locator('.quiz-verdict').allInnerTexts()).toEqual(
    answers!.map(({ expected }) => `没答\n正确的是：${expected}`),
  );
  expect(answers).toHaveLength(questions.length);
  // These are the opening of the class and the one 继续. Handing in the quiz adds no message in the
  // learner's name.
  expect(messages.filter(({ role }) => role === 'user')).toHaveLength(2);
  expect(messages.find(({ role }) => role === 'buddy')!.asked).toBe(true);
});

it('sends nothing to another class, and loses no word, when the learner leaves while the classmate thinks', async () => {
  const before = await newestClass();
  await say('继续');
  await panel().getByText('接下来解决一个问题：色素').waitFor();
  // With the next step the lecture about the quiz is over, also for a page that is loaded again.
  await page.locator('.playback-dock').waitFor({ state: 'detached' });
  // The place in a lecture is stored per map. It has to be gone as well, or a reload would bring
  // the finished lecture back.
  expect(await host.invoke('settings:getSetting', `playback_scene_${before.mindmap_id}`)).toBeNull();
  // Whoever looks something up in an earlier step stays there while he writes.
  const step = panel().getByRole('button', { name: '光合作用发生在哪里' });
  await step.click();
  await box().fill('继');
  // Typing must not jump to the newest step.
  expect(await step.getAttribute('aria-current')).toBe('step');
  // The classmate's turn is held, so that what is sent next has to wait behind it.
  const letSpeak = hold('【老师刚讲完这段】');
  await say('继续');
  await endLecture();
  await panel().getByText('学伴在想…').waitFor();
  await say('我还有话说');
  await waiting().waitFor();
  // While the words wait to go out they can't be changed.
  expect(await box().isEditable()).toBe(false);
  await page.getByTitle('返回课程列表').click();
  await panel().locator('.lesson-actions').getByText('上课', { exact: true }).nth(1).click();
  await panel().getByText('接下来解决一个问题').waitFor();
  // Released only when the other class is in sight, the moment at which the waiting words could
  // end up in the wrong one.
  letSpeak();
  expect(await box().inputValue()).toBe('');
  const now = await newestClass();
  expect(now.id).not.toBe(before.id);
  expect(now.messages.map(({ content }) => content)).not.toContain('我还有话说');
  await reopen(/第 1 课/);
  // The words were never sent, so they are back in the box of the class they were written in.
  await eventually(async () => expect(await box().inputValue()).toBe('我还有话说'));
  // The following tests go on with this lesson.
  await reopen(/第 2 课/);
});

it('finds what was typed and sent when the page is loaded again, and has it back when the tutor fails', async () => {
  await box().fill('写了一半');
  await page.reload();
  await panel().getByText('接下来解决一个问题').waitFor();
  expect(await box().inputValue()).toBe('写了一半');

  const letFail = hold('【用户最新回答】', '');
  await say('我想先问一句');
  await waiting().waitFor();
  // Loaded again in the middle of the turn: the page must learn from the host that the tutor is
  // still thinking, and show the words as sent and not as a draft.
  await page.reload();
  await waiting().waitFor();
  await panel().getByText('我想先问一句').waitFor();
  expect(await box().inputValue()).toBe('');
  letFail();
  await panel().getByText('老师这一回合没接上').waitFor();
  // A turn that failed gives the words back, so the learner needn't type them again.
  expect(await box().inputValue()).toBe('我想先问一句');
  // A draft survives a reload and would otherwise stay for the next test.
  await box().fill('');
});

it('stays silent behind another map, and begins its lecture when the learner comes back', async () => {
  const letAnswer = hold('【用户最新回答】');
  await say('继续');
  await waiting().waitFor();
  await switchTo('别的');
  letAnswer();
  // The answer is stored as soon as the last message is no longer the learner's, though his class
  // is out of sight.
  await eventually(async () => expect((await newestClass()).messages.at(-1)!.role).not.toBe('user'));
  const dock = page.locator('.playback-dock:visible');
  // The lecture is ready in the page but hidden. Counting doesn't wait, so without this line a
  // count of 0 would prove nothing.
  await page.locator('.playback-dock').waitFor({ state: 'attached' });
  expect(await dock.count()).toBe(0);
  await switchTo('光合作用');
  await dock.waitFor();
  // The first line of the lecture: it has not run on unheard behind the other map.
  expect(await page.locator('.playback-subtitle:visible').innerText()).toBe('这节课要讲的内容');
  await endLecture();
  // Whoever goes on typing types an answer.
  await eventually(async () =>
    expect(await box().evaluate((answer) => answer === document.activeElement)).toBe(true),
  );
});

it('takes what is said in a voice call to the tutor, whose lecture is the answer', async () => {
  const keys = { dashscope: { api_key: 'x' }, volcano: { api_key: 'x' } };
  // Speech is switched on only here. The tests before this one have no voice and show the lecture
  // as text.
  await host.invoke('tts:setConfig', { provider: 'dashscope', enabled: true, ...keys });
  // The number of messages so far is also the index of the first one the call will add.
  const before = (await newestClass()).messages.length;
  await panel().getByLabel('打电话').click();
  await page.getByText('它在说，你开口就能接').waitFor();
  const said = (await newestClass()).messages[before]!;
  expect(said.role).toBe('user');
  // The sentence fed to the microphone has no full stop, so this one comes with the recognised
  // text.
  expect(said.content).toMatch(/。$/);
  await page.locator('.playback-dock').waitFor();
  // The call is ended before the lecture, and the box to write in comes back only after both.
  await page.getByLabel('挂断').click();
  await endLecture();
  await box().waitFor();
});

it('brings its cards onto the map beside which it goes on', async () => {
  const before = await newestClass();
  await switchTo('别的');
  await openPanel();
  // Goes on with the class of the other map, now beside this one.
  await panel().getByText('继续', { exact: true }).first().click();
  await say('为什么叶子是绿的？');
  await endLecture();
  const { mindmap_id, messages } = await newestClass();
  expect(mindmap_id).not.toBe(before.mindmap_id);
  // The latest message that changed a map. Its first change has to be a node of the map the class
  // has moved to.
  const [added] = messages.findLast(({ nodeChanges }) => nodeChanges)!.nodeChanges!.changes;
  const nodes = await host.invoke('db:getNodes', mindmap_id);
  expect(nodes.map(({ id }) => id)).toContain(added!.nodeId);
});

it('folds by the back button on a phone, and not the lecture that waits below it', async () => {
  await say('继续');
  await page.getByLabel('下一句').click();
  const { mindmap_id } = await newestClass();
  // The place must have reached the host before the page is loaded again, or there would be no
  // lecture to come back to.
  await eventually(async () =>
    expect(await host.invoke('settings:getSetting', `playback_scene_${mindmap_id}`)).not.toBeNull(),
  );
  await page.setViewportSize({ width: 390, height: 844 });
  await page.reload();
  await panel().locator('.lecture-line').waitFor();
  // Going back folds the panel, while the lecture below it has to stay.
  await page.goBack();
  await page.locator('.playback-dock').waitFor();
  await page.setViewportSize({ width: 1300, height: 800 });
  await endLecture();
});

it('shows what the learner says in the class on another device', async () => {
  const { id } = await newestClass();
  // Sent through the host, past the page, which has to show it without being loaded again.
  await host.invoke('learning:sendMessage', { session_id: id, answer: '这句是在手机上说的' });
  await panel().getByText('这句是在手机上说的').waitFor();
});

it('shows of an answer that is taller than the panel the beginning, and what is asked at its end', async () => {
  // Two telling paragraphs with forty between them, far more than the panel can show at once.
  const reply = ['先看叶绿体。', ...Array(40).fill('光照在它上面。'), '水在哪里分解？'].join('\n\n');
  const letAnswer = hold('【用户最新回答】', { action: 'ask_reasoning', reply });
  await say('从头讲一遍');
  await waiting().waitFor();
  letAnswer();
  await eventually(async () => {
    // Takes the places of the list and of both ends in one go, and eventually repeats the whole
    // until the scrolling has settled.
    const [list, ...ends] = await Promise.all(
      [
        panel().locator('.chat-list'),
        panel().getByText('先看叶绿体。'),
        panel().getByText('水在哪里分解？'),
      ].map((part) => part.boundingBox()),
    );
    for (const end of ends) {
      expect(end!.y).toBeGreaterThan(list!.y);
      // Both ends have to be in sight together, with 2 pixels to spare: in a list from 100 to 700
      // each must end above 702.
      expect(end!.y + end!.height).toBeLessThan(list!.y + list!.height + 2);
    }
  });
});

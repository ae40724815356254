import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Engine, startEngine } from '../src/ai/engine.fixture.ts';
import { testProvider } from '../src/ai/providers.ts';
import { createTask, startTask } from '../src/ai/tasks.ts';
import { getTaskById } from '../src/db/tasks.ts';
import { sendMessage, startSession } from '../src/lesson/controller.ts';
import { fakeProvider } from './modelProvider.ts';
import { SERVICES } from './modelServices.ts';
import { openSampleLesson } from './sampleLesson.fixture.ts';

let engine: Engine;
beforeEach(async () => {
  engine = await startEngine();
});
afterEach(() => engine.close());

test.each(Object.keys(SERVICES))(
  '%s works with a form that was left as it is: the connection test, an editor task, and a lesson',
  async (model) => {
    const form = fakeProvider(engine.model, model);
    expect(await testProvider(form)).toEqual({ success: true, result: 'Hello from Quorvantile!' });

    const provider = engine.provider(model);
    const { id: node_id, mindmap_id } = engine.node();
    const { id } = createTask({ task_type: 'expand', prompt: '', node_id, mindmap_id });
    await startTask(id, provider);
    const { error_message, result } = getTaskById(id)!;
    expect(error_message).toBe('');
    expect(JSON.parse(result).nodes[0]).toMatchObject({ title: '叶绿体的结构' });

    const { sessionId } = openSampleLesson(engine);
    expect((await startSession(sessionId)).reply!.action).toBe('preview_segment');
    expect((await sendMessage(sessionId, { answer: '继续' })).reply!.playbill).toHaveLength(2);
  },
);

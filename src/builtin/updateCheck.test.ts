import { afterEach, expect, test } from 'vitest';
import { refusal } from '../../fakes/gateway.ts';
import { passTime, replyTo, requestsTo, useGateway } from './gateway.fixture.ts';
import { checkForUpdate, updateDownloadUrl, updateStatus } from './updateCheck.ts';

const gateway = useGateway();
const checks = () => requestsTo(gateway(), '/v1/app/version');
const { platform } = process;
const runOn = (value: string) => Object.defineProperty(process, 'platform', { value });

afterEach(() => runOn(platform));

test('where there are no packages nobody asks for them', async () => {
  runOn('linux');
  expect(await checkForUpdate(true)).toMatchObject({ supported: false, checked_at: null });
  expect(updateDownloadUrl()).toBeNull();
  expect(checks()).toEqual([]);
});

test('an answer serves for ten minutes, and all who ask at once share it', async () => {
  runOn('win32');
  const both = [checkForUpdate(), checkForUpdate(true)];
  expect(updateStatus()).toMatchObject({ supported: true, checking: true });
  const [one, other] = await Promise.all(both);
  expect(one).toEqual(other);
  expect(one).toMatchObject({
    checking: false,
    checked_at: new Date().toISOString(),
    latest: { version: '99.0.0' },
    has_update: true,
    error: null,
  });
  expect(checks()[0]!.path).toMatch(/^\/v1\/app\/version\?platform=windows&arch=(x64|arm64)&version=\d/);
  passTime(599_999);
  await checkForUpdate();
  expect(checks()).toHaveLength(1);
  passTime(1);
  await checkForUpdate();
  await checkForUpdate(true);
  expect(checks()).toHaveLength(3);
});

test('a failed check takes the old answer away and is told', async () => {
  runOn('darwin');
  await checkForUpdate(true);
  expect(updateDownloadUrl()).toBe('https://downloads.invalid/quorvantile');
  gateway().intercept = replyTo('/v1/app/version', refusal(503, '', '正在维护'));
  expect(await checkForUpdate(true)).toMatchObject({ latest: null, has_update: false, error: '正在维护' });
  expect(updateDownloadUrl()).toBeNull();
  await checkForUpdate();
  expect(checks()).toHaveLength(3);
});

test.each([
  ['HTTPS://a.test/x', true],
  ['', false],
  ['file:///etc/passwd', false],
])('the download address %j can be opened: %s', async (url, isOpened) => {
  runOn('darwin');
  const answer = { latest: { version: '2.0.0', url, notes: '' }, has_update: true, below_minimum: true };
  gateway().intercept = replyTo('/v1/app/version', { body: answer });
  expect(await checkForUpdate(true)).toMatchObject({ below_minimum: true });
  expect(updateDownloadUrl()).toBe(isOpened ? url : null);
});

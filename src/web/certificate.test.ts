import { X509Certificate } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createSecureContext } from 'node:tls';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { setUserDataFolder } from '../base/paths.ts';
import { listLanIPv4 } from './addresses.ts';
import { lanFingerprint, loadOrCreateTlsCertificate } from './certificate.ts';

vi.mock('./addresses.ts', () => ({ listLanIPv4: vi.fn(() => ['192.168.1.5', '10.0.0.2']) }));

const folder = mkdtempSync(join(tmpdir(), 'quorvantile-tls-'));
const file = (name: string) => join(folder, 'web-tls', name);

beforeAll(() => setUserDataFolder(folder));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

it('makes a certificate for the addresses of this computer and uses it again', async () => {
  const first = (await loadOrCreateTlsCertificate())!;
  const certificate = new X509Certificate(first.cert);
  expect(certificate.subjectAltName).toBe('DNS:localhost, IP Address:192.168.1.5, IP Address:10.0.0.2');
  expect(certificate.subject).toBe('CN=Quorvantile');
  expect(certificate.ca).toBe(true);
  const days = (Date.parse(certificate.validTo) - Date.now()) / (24 * 60 * 60 * 1000);
  expect(Math.round(days)).toBe(3650);
  if (process.platform !== 'win32') expect(statSync(file('tls.key.pem')).mode & 0o777).toBe(0o600);

  vi.mocked(listLanIPv4).mockReturnValue(['10.0.0.2', '192.168.1.5']);
  expect(await loadOrCreateTlsCertificate()).toEqual(first);
});

it('makes a new pair when the stored one is of no use', async () => {
  const other = readFileSync(file('tls.key.pem'), 'utf8');
  const spoilt: [string, string][] = [
    ['tls.key.pem', 'no key'],
    ['tls.key.pem', other],
    ['tls.meta.json', '{'],
  ];
  for (const [name, content] of spoilt) {
    const before = readFileSync(file('tls.cert.pem'), 'utf8');
    writeFileSync(file(name), content);
    const pair = (await loadOrCreateTlsCertificate())!;
    expect(pair.cert).not.toBe(before);
    expect(() => createSecureContext(pair)).not.toThrow();
    expect(await loadOrCreateTlsCertificate()).toEqual(pair);
  }
});

it('makes a new one for other addresses', async () => {
  const before = await loadOrCreateTlsCertificate();
  vi.mocked(listLanIPv4).mockReturnValue([]);
  const alone = (await loadOrCreateTlsCertificate())!;
  expect(alone.cert).not.toBe(before?.cert);
  expect(new X509Certificate(alone.cert).subjectAltName).toBe('DNS:localhost');
  expect(lanFingerprint([])).toBe('');
});

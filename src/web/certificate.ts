/**
 * The self-signed certificate of the web server. Phones give a page the microphone over HTTPS only; the certificate
 * names every address of this computer, so a new address means a new certificate.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { createSecureContext } from 'node:tls';
import { userDataDir } from '../base/paths.ts';
import { replaceFile } from '../base/replaceFile.ts';
import { log } from '../shared/log.ts';
import { listLanIPv4 } from './addresses.ts';

const TLS_KEY_FILE = 'tls.key.pem';
const TLS_CERT_FILE = 'tls.cert.pem';
const TLS_META_FILE = 'tls.meta.json';
const TLS_VALIDITY_DAYS = 3650;

interface TlsCertificate {
  key: string;
  cert: string;
}

/** The stored certificate, or a new one when the computer's addresses have changed; null when there can be none. */
export async function loadOrCreateTlsCertificate(): Promise<TlsCertificate | null> {
  try {
    const folder = userDataDir('web-tls');
    const addresses = listLanIPv4();
    const fingerprint = lanFingerprint(addresses);
    const stored = readStored(folder, fingerprint);
    if (stored) return stored;

    const created = await createCertificate(addresses);
    // The metadata come last: they vouch for the two files before them.
    await replaceFile(join(folder, TLS_KEY_FILE), created.key, 0o600);
    await replaceFile(join(folder, TLS_CERT_FILE), created.cert);
    await replaceFile(
      join(folder, TLS_META_FILE),
      JSON.stringify({ fp: fingerprint, createdAt: Date.now() }),
    );
    log.info(`[Web] 已生成自签 TLS 证书（覆盖 IP: ${fingerprint || '无'} ）`);
    return created;
  } catch (error) {
    log.error('[Web] 生成自签 TLS 证书失败:', error);
    return null;
  }
}

export function lanFingerprint(addresses: string[]): string {
  return addresses.toSorted().join(',');
}

function readStored(folder: string, fingerprint: string): TlsCertificate | null {
  try {
    const read = (name: string) => readFileSync(join(folder, name), 'utf8');
    if (JSON.parse(read(TLS_META_FILE)).fp !== fingerprint) return null;
    const pair = { key: read(TLS_KEY_FILE), cert: read(TLS_CERT_FILE) };
    createSecureContext(pair); // throws when the two don't belong together
    return pair;
  } catch {
    return null;
  }
}

async function createCertificate(addresses: string[]): Promise<TlsCertificate> {
  // Slow to load, and needed only here.
  const { generate } = await import('selfsigned');
  const notAfterDate = new Date(Date.now() + TLS_VALIDITY_DAYS * 24 * 60 * 60 * 1000);
  const pems = await generate([{ name: 'commonName', value: 'Quorvantile' }], {
    keySize: 2048,
    algorithm: 'sha256',
    notAfterDate,
    extensions: [
      { name: 'basicConstraints', cA: true },
      { name: 'keyUsage', keyCertSign: true, digitalSignature: true, keyEncipherment: true },
      { name: 'extKeyUsage', serverAuth: true },
      {
        name: 'subjectAltName',
        altNames: [{ type: 2, value: 'localhost' }, ...addresses.map((ip) => ({ type: 7 as const, ip }))],
      },
    ],
  });
  return { key: pems.private, cert: pems.cert };
}

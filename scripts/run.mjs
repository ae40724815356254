import { spawn, spawnSync } from 'node:child_process';

/** Runs a command with its output shown, and throws when it fails. */
export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', ...options });
  if (error) throw error;
  if (status !== 0) throw new Error(`${command} ${args.join(' ')} failed`);
}

/** The same beside other work; resolves with whether it succeeded. */
export function succeeds(command, args) {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { stdio: 'inherit' });
    child.on('error', reject);
    child.on('exit', (code, signal) => {
      // Whoever is killed, or crashes, says nothing himself.
      if (signal) console.error(`${args[0]} was ended by ${signal}`);
      resolve(code === 0);
    });
  });
}

/** The built-in service knows the program by a login, which may have ended while the computer slept. */
import { openSecret } from '../base/secrets.ts';
import { forceBuiltinRelogin } from '../builtin/login.ts';
import { type Connection, type Driver, makeDriver } from './driver.ts';
import { ServiceRefusal } from './ServiceRefusal.ts';

/** When the login isn't known any more, a call is made once again with a new one. */
export function makeBuiltinDriver(connection: Connection): Driver {
  const driver = makeDriver(connection);
  return async (...call) => {
    try {
      return await driver(...call);
    } catch (error) {
      if (!(error instanceof ServiceRefusal && error.status === 401)) throw error;
      const { token } = await forceBuiltinRelogin();
      return makeDriver({ ...connection, api_key: openSecret(token) })(...call);
    }
  };
}

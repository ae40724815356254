/** The address of an outside service, which can be given anew when the program is started; without a slash at its end. */
export function addressSetting(variable: string, standard = ''): string {
  return (process.env[variable]?.trim() || standard).replace(/\/+$/, '');
}

/** Told on the window: whoever shows the conversation of this map goes to the message being narrated. */
export const LOCATE_SHOW_MESSAGE_EVENT = 'quorvantile:locate-show-message';

/** Names that nobody on the internet can have. */
export const LOCAL_NAME = /^[^.[]+$|\.(local|localhost|lan|home|internal|localdomain|home\.arpa)$/;

/**
 * How each host is reached: the system's proxy answer for it, by the host in lower case and its port
 * ("host:port").
 */
export type WaysTable = Record<string, string>;

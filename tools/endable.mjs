const ENDS = ["SIGINT", "SIGTERM", "SIGHUP", "disconnect"];

/** Does work of a start. Whoever ends it meanwhile ends all that it has begun, by what listens to the process's "exit". */
export async function endable(work) {
  const end = () => process.exit(1);
  for (const event of ENDS) process.on(event, end);
  // Whoever began this may be gone before it listens.
  if (process.connected === false) end();
  try {
    return await work();
  } finally {
    for (const event of ENDS) process.off(event, end);
  }
}

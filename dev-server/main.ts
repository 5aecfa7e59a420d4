/*
 * Starts the server from the command line, prints how to reach it, and stops it on a signal.
 * Options from the command line win over the defaults, and the printed lines use the address that
 * the server really got. Errors during the start end up in the handler at the bottom, which sets
 * exit code 1.
 */
import { help, readCommandLine } from "./command-line";
import { DEFAULTS, type ServerOptions, StartRefused } from "./options";
import { type DevServer, startDevServer } from "./server";

const PORTS_TRIED = 50;

async function main(): Promise<void> {
  const args = process.argv.slice(2);
  if (args.includes("--help")) {
    console.log(help());
    return;
  }
  const options = readCommandLine(args);
  const port = options.port ?? DEFAULTS.port;
  const server = await startNear(port, options);
  console.log(server.address);
  // Port 0 lets the system choose, so another number is no surprise then.
  if (port !== 0 && server.port !== port) console.log(`Port ${port} is taken.`);
  if (server.controlAddress !== "") console.log(`Control: ${server.controlAddress}`);
  const password = options.password ?? DEFAULTS.password;
  console.log(`Log in as mia, tom or admin with the password "${password}".`);
  console.log('Or as lea over the directory (LDAP) with the password "salt&pepper".');
  const end = () => {
    server.stop().then(
      () => process.exit(0),
      () => process.exit(1),
    );
  };
  // Because of once(), a second signal of the same kind meets no handler and ends the process,
  // even if stop() hangs.
  for (const signal of ["SIGINT", "SIGTERM"] as const) process.once(signal, end);
}

/** Uses the next free port if the wanted one is taken. */
async function startNear(wanted: number, options: Partial<ServerOptions>): Promise<DevServer> {
  for (let port = wanted; ; port++) {
    try {
      return await startDevServer({ ...options, port });
    } catch (error) {
      const isTaken = (error as NodeJS.ErrnoException).code === "EADDRINUSE";
      // Other errors end the search at once. For port 8000, the ports up to 8050 are tried before
      // the last error is thrown.
      if (!isTaken || port >= wanted + PORTS_TRIED) throw error;
    }
  }
}

main().catch((error: unknown) => {
  console.error(error instanceof StartRefused ? error.message : error);
  process.exitCode = 1;
});

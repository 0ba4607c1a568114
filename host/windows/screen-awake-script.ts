/**
 * What keeps the screensaver away on Windows, as long as the program runs. It puts Windows back in order itself, also
 * when the program was killed, and a later one mends what a killed script left. Its input is one line of JSON.
 */
export const screenAwakeScript = `
$ErrorActionPreference = 'Stop'
# The console's own reader can only be waited for, and the end of the program would go unnoticed meanwhile.
$reader = New-Object IO.StreamReader ([Console]::OpenStandardInput())
$request = $reader.ReadLine() | ConvertFrom-Json
$parent = [Diagnostics.Process]::GetProcessById([int]$request.parentPid)
$recoveryPath = [string]$request.recoveryPath

Add-Type -Namespace Klangfach -Name Native -MemberDefinition @'
[DllImport("user32.dll", SetLastError = true)]
public static extern bool SystemParametersInfo(uint action, uint value, ref int state, uint update);
[DllImport("kernel32.dll")]
public static extern uint SetThreadExecutionState(uint state);
'@

# Both change the running session alone: nothing is written to the user's profile.
function Get-ScreenSaver {
  $active = 0
  if (-not [Klangfach.Native]::SystemParametersInfo(0x10, 0, [ref]$active, 0)) {
    throw 'Cannot read the screensaver state.'
  }
  $active -ne 0
}
function Set-ScreenSaver([bool]$active) {
  $unused = 0
  [Klangfach.Native]::SystemParametersInfo(0x11, [uint32]$active, [ref]$unused, 0)
}

$session = (Get-Process -Id $parent.Id).SessionId
$lock = New-Object Threading.Mutex $false, "Local\\DIZ-ScreenAwake1800-$session"
$owned = $false
$suspended = $false
$awake = $false
try {
  # Whoever had the lock may have been killed with it.
  try { $owned = $lock.WaitOne(10000) } catch [Threading.AbandonedMutexException] { $owned = $true }
  if (-not $owned -or $parent.HasExited) { return }

  if (Test-Path -LiteralPath $recoveryPath) {
    $left = [IO.File]::ReadAllText($recoveryPath) | ConvertFrom-Json
    if ($left.originalActive -eq $true -and -not (Set-ScreenSaver $true)) { throw 'Screensaver recovery failed.' }
    Remove-Item -LiteralPath $recoveryPath -Force
  }
  if (Get-ScreenSaver) {
    [IO.File]::WriteAllText($recoveryPath, '{"originalActive":true}')
    if (-not (Set-ScreenSaver $false)) { throw 'Cannot suspend the screensaver.' }
    $suspended = $true
  }
  if ([Klangfach.Native]::SetThreadExecutionState([uint32]'0x80000003') -eq 0) {
    throw 'Cannot set temporary Windows execution state.'
  }
  $awake = $true
  [Console]::Out.WriteLine('DIZ_SCREEN_READY')
  [Console]::Out.Flush()

  $end = $reader.ReadLineAsync()
  while (-not $parent.WaitForExit(250) -and -not $end.IsCompleted) {}
} catch {
  [Console]::Out.WriteLine('DIZ_SCREEN_ERROR: ' + $_.Exception.Message)
  [Console]::Out.Flush()
} finally {
  if ($awake) { [void][Klangfach.Native]::SetThreadExecutionState([uint32]'0x80000000') }
  if ($suspended) {
    for ($try = 0; $try -lt 12; $try++) {
      if (Set-ScreenSaver $true) {
        Remove-Item -LiteralPath $recoveryPath -Force -ErrorAction SilentlyContinue
        break
      }
      Start-Sleep -Milliseconds 250
    }
  }
  if ($owned) { $lock.ReleaseMutex() }
  $lock.Dispose()
}
`;
